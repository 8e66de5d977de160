/** The disc that a window has open. All its files are read through this object. */
import { OPTICAL_READ_ABORTED } from '#shared/errors/read-aborted.ts'
import { isUnderRoot } from '../access/path-key.ts'
import { perWindow } from '../core/window-scope.ts'
import { noteFileRead } from '../files/open-read-stats.ts'
import { cacheFileBytes, currentReadGuard } from '../files/read-cache.ts'
import type { IsExpected } from '../files/whole-file-read.ts'
import { createDiscCopies, discCopiesSettled } from './disc-copies.ts'
import { readFromDrive } from './disc-drives.ts'
import type { DiscFill } from './disc-fill.ts'
import { createDiscSpeed } from './disc-speed.ts'
import { createDiscReader } from './disc-reader.ts'

export type OpenDisc = {
  readonly mountPath: string
  /** What has been read of the disc and what comes next. It is undefined until the files of the disc are known. */
  readonly fill: DiscFill | undefined
  /** Call when the files are known. When a page has already asked for one of them, reading ahead begins there. */
  beginFill(fill: DiscFill): void
  /** The disc is still being read as a whole. Until that ends, no other window may open a disc. */
  isBusy: boolean
  /** Files of which the page has been told, or will be, that they are in memory. */
  readonly announced: Set<string>
  /** Reads a file for which a page waits. Reading ahead goes on from there. */
  read(file: string, isExpected: IsExpected): Promise<Uint8Array>
  readAhead(file: string): Promise<Uint8Array>
  /** How often a page had to wait for the disc. */
  readonly pageReads: number
  readonly isSlow: boolean
  close(): Promise<void>
}

const session = perWindow<{ disc?: OpenDisc }>(() => ({}), ({ disc }) => void disc?.close())

export function currentDisc(): OpenDisc | undefined {
  return session().disc
}

/** The window's disc, if the file lies on it. */
export function discOfFile(file: string): OpenDisc | undefined {
  const { disc } = session()
  return disc && isUnderRoot(file, disc.mountPath) ? disc : undefined
}

export function isOtherWindowReadingDisc(): boolean {
  const own = session()
  return [...session.all().values()].some((other) => other !== own && other.disc?.isBusy)
}

export function openDisc(mountPath: string): OpenDisc {
  const copies = createDiscCopies()
  let fill: DiscFill | undefined
  let lastAsked: string | undefined
  let pageReads = 0
  const speed = createDiscSpeed()

  async function readFromDisc(file: string): Promise<Uint8Array> {
    const isCurrent = currentReadGuard()
    const started = performance.now()
    const bytes = await readFromDrive(file).catch((error: unknown) => {
      if (isCurrent()) fill?.noteRead(file)
      throw error
    })
    if (!isCurrent()) throw new Error(OPTICAL_READ_ABORTED)
    const ms = performance.now() - started
    speed.note(ms)
    cacheFileBytes(file, bytes)
    void copies.keep(file, bytes)
    noteFileRead({ src: 'cd', ms, bytes: bytes.length, file, series: fill?.seriesOf(file) })
    fill?.noteRead(file, bytes)
    return bytes
  }

  const reader = createDiscReader(readFromDisc)
  const disc: OpenDisc = {
    mountPath,
    get fill() {
      return fill
    },
    beginFill(next) {
      fill = next
      if (lastAsked !== undefined) fill.focusOnFile(lastAsked)
    },
    isBusy: true,
    announced: new Set(),
    async read(file, isExpected) {
      const isCurrent = currentReadGuard()
      const started = performance.now()
      const copy = await copies.read(file)
      if (!isCurrent()) throw new Error(OPTICAL_READ_ABORTED)
      if (!copy || !isExpected(copy)) {
        lastAsked = file
        pageReads++
        fill?.focusOnFile(file)
        return reader.read(file)
      }
      cacheFileBytes(file, copy)
      noteFileRead({ src: 'ssd', ms: performance.now() - started, bytes: copy.length, file, series: fill?.seriesOf(file) })
      return copy
    },
    readAhead: reader.readAhead,
    get pageReads() {
      return pageReads
    },
    get isSlow() {
      return speed.isSlow()
    },
    close() {
      disc.isBusy = false
      fill?.end()
      reader.close()
      return copies.discard()
    },
  }
  session().disc = disc
  return disc
}

/** Call when the window opens something else. */
export function leaveDisc(): void {
  const own = session()
  void own.disc?.close()
  own.disc = undefined
}

/** Call when the program ends, and when the user deletes all data. Fails when copies are left behind. */
export async function leaveAllDiscs(): Promise<void> {
  const closing = [...session.all().values()].map((own) => {
    const { disc } = own
    own.disc = undefined
    return disc?.close()
  })
  await Promise.all(closing)
  await discCopiesSettled()
}
