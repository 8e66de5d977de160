/**
 * Small files that are listed on a study and say something of its images. Reading them must not hold up the first
 * image, and what they say may come at any time.
 */
import type { StoreApi } from 'zustand/vanilla'
import type { IndexStudy, StudyAttachment } from '#shared/studies/study-index.ts'
import { scanSession, type ScanSessionState } from '../source/scan-session.ts'
import { whyNotShown } from '../source/why-not-shown.ts'

type Attachments<T> = {
  /** By study, once all its files have been read. */
  readonly store: StoreApi<ReadonlyMap<string, readonly T[]>>
  /** So many of a study's files are read. */
  readonly limit: number
  filesOf(study: IndexStudy): readonly StudyAttachment[]
  /** Nothing for a file that holds nothing of use. */
  read(file: StudyAttachment): Promise<T | undefined>
}

/** Another object may turn out to lie at the same path. */
const keyOf = ({ filePath, sopInstanceUID }: StudyAttachment) => `${filePath} ${sopInstanceUID}`

/** At the latest. */
const IDLE_MS = 1_000
/** There may be images among what is still being found. */
const WITHOUT_IMAGES_MS = 400

const studiesOf = ({ index }: ScanSessionState) => index?.patients.flatMap(({ studies }) => studies) ?? []

/** Nothing while the first image is awaited. */
function waitOf(session: ScanSessionState): 'idle' | 'time' | undefined {
  if (session.firstImageShown) return 'idle'
  const hasImages = studiesOf(session).some(({ series }) => series.some((row) => !row.kind && !whyNotShown(row)))
  return hasImages ? undefined : 'time'
}

/** Answers the function that ends it. */
export function followAttachments<T>({ store, limit, filesOf, read }: Attachments<T>): () => void {
  /** By study, the files that have been read or are being read. Another source begins with another map. */
  let asked = new Map<string, string>()
  /** Each file is read once, though others may still be found that come before it. */
  let reads = new Map<string, Promise<T | undefined>>()
  let isDue = false

  function readOnce(file: StudyAttachment): Promise<T | undefined> {
    const key = keyOf(file)
    const reading = reads.get(key) ?? read(file).catch(() => undefined)
    reads.set(key, reading)
    return reading
  }

  async function readStudy(studyUID: string, files: readonly StudyAttachment[]): Promise<void> {
    const mine = asked
    const keys = files.map(keyOf).join('\0')
    if (keys === (asked.get(studyUID) ?? '')) return
    asked.set(studyUID, keys)
    const found: T[] = []
    for (const file of files) {
      const one = await readOnce(file)
      if (asked !== mine || asked.get(studyUID) !== keys) return
      if (one) found.push(one)
    }
    store.setState(new Map(store.getState()).set(studyUID, found), true)
  }

  function readAll(): void {
    isDue = false
    const session = scanSession.getState()
    if (!waitOf(session)) return
    for (const study of studiesOf(session)) void readStudy(study.studyInstanceUID, filesOf(study).slice(0, limit))
  }

  function schedule(session: ScanSessionState): void {
    const wait = waitOf(session)
    if (isDue || !wait || !studiesOf(session).some((study) => filesOf(study).length > 0)) return
    isDue = true
    if (wait === 'idle') requestIdleCallback(readAll, { timeout: IDLE_MS })
    else setTimeout(readAll, WITHOUT_IMAGES_MS)
  }

  return scanSession.subscribe((now, before) => {
    if (now.epoch !== before.epoch) {
      asked = new Map()
      reads = new Map()
      store.setState(new Map(), true)
    }
    if (now.index !== before.index || now.firstImageShown !== before.firstImageShown) schedule(now)
  })
}
