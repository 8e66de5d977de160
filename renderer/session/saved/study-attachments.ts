/**
 * Reads small files that come with a study and say something about its images, such as key images or saved presentations.
 * They are read only after the first image is on screen, so that they do not delay it.
 */
import type { StoreApi } from 'zustand/vanilla'
import type { IndexStudy, StudyAttachment } from '#shared/studies/study-index.ts'
import { endAll } from '../../ui/index.ts'
import { whenFilesMayBeBack } from '../source/files-back.ts'
import { scanSession } from '../source/scan-session.ts'
import type { ScanSessionState } from '../source/scan-state.ts'
import { whyNotShown } from '../source/why-not-shown.ts'

type Attachments<T> = {
  /** Receives what was read, by the key of the study, once all files of the study have been read. */
  readonly store: StoreApi<ReadonlyMap<string, readonly T[]>>
  /** At most this many files are read for each study. Absent if all are. */
  readonly limit?: number
  filesOf(study: IndexStudy): readonly StudyAttachment[]
  /** Answers undefined for a file that holds nothing of use. */
  read(file: StudyAttachment): Promise<T | undefined>
}

/**
 * The scan may find later that another object lies at the path, or that it belongs to another series. The host refuses the file
 * until the list is right about both, so the file must then be read again.
 */
const keyOf = ({ filePath, sopInstanceUID, seriesInstanceUID }: StudyAttachment) => `${filePath} ${sopInstanceUID} ${seriesInstanceUID}`

/** The files are read when the page has nothing else to do, but after this time at the latest. */
const IDLE_MS = 1_000
/** If there are no images yet, the scan gets this much time to find some before the files are read. */
const WITHOUT_IMAGES_MS = 400

const studiesOf = ({ index }: ScanSessionState) => index?.patients.flatMap(({ studies }) => studies) ?? []

/** The files are read in a pause of the page's work, or after some time. Undefined while the first image is still to come. */
function waitOf(session: ScanSessionState): 'idle' | 'time' | undefined {
  if (session.firstImageShown) return 'idle'
  const hasImages = studiesOf(session).some(({ series }) => series.some((row) => !row.kind && !whyNotShown(row)))
  return hasImages ? undefined : 'time'
}

/** Reads the files of each study that is open. Answers the function that ends it. */
export function followAttachments<T>({ store, limit, filesOf, read }: Attachments<T>): () => void {
  /** By study, the files that were asked for last. Each source has a map of its own, so that late answers can be told apart. */
  let asked = new Map<string, string>()
  /** What each file has said. If the scan finds more files of a study, all are listed again, but only the new ones are read. */
  let reads = new Map<string, Promise<T | undefined>>()
  /** Files that have said nothing, which may be because they could not be read. */
  const silent = new Set<string>()
  let isDue = false

  function readOnce(file: StudyAttachment): Promise<T | undefined> {
    const key = keyOf(file)
    const reading = reads.get(key) ?? read(file).catch(() => undefined)
    reads.set(key, reading)
    void reading.then((said) => said === undefined && silent.add(key))
    return reading
  }

  function readSilentAgain(): void {
    if (silent.size === 0) return
    for (const key of silent) reads.delete(key)
    silent.clear()
    asked = new Map()
    schedule(scanSession.getState())
  }

  async function readStudy(studyKey: string, files: readonly StudyAttachment[]): Promise<void> {
    const mine = asked
    const keys = files.map(keyOf).join('\0')
    if (keys === (asked.get(studyKey) ?? '')) return
    asked.set(studyKey, keys)
    const found: T[] = []
    for (const file of files) {
      const one = await readOnce(file)
      if (asked !== mine || asked.get(studyKey) !== keys) return
      if (one) found.push(one)
    }
    store.setState(new Map(store.getState()).set(studyKey, found), true)
  }

  function readAll(): void {
    isDue = false
    const session = scanSession.getState()
    if (!waitOf(session)) return
    for (const study of studiesOf(session)) void readStudy(study.key, filesOf(study).slice(0, limit))
  }

  function schedule(session: ScanSessionState): void {
    const wait = waitOf(session)
    if (isDue || !wait || !studiesOf(session).some((study) => filesOf(study).length > 0)) return
    isDue = true
    if (wait === 'idle') requestIdleCallback(readAll, { timeout: IDLE_MS })
    else setTimeout(readAll, WITHOUT_IMAGES_MS)
  }

  const unfollow = scanSession.subscribe((now, before) => {
    if (now.epoch !== before.epoch) {
      asked = new Map()
      reads = new Map()
      silent.clear()
      store.setState(new Map(), true)
    }
    if (now.index !== before.index || now.firstImageShown !== before.firstImageShown) schedule(now)
  })
  return endAll([unfollow, whenFilesMayBeBack(readSilentAgain)])
}
