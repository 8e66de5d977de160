/**
 * Stands in for the host in unit tests. It has no history and no disc, and the test decides when a scan ends. Import it before
 * any module that reads the page's storage.
 */
import { vi } from 'vitest'
import type { Vexa } from '#bridge/vexa.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { ScanPartial, ScanResult } from '#shared/studies/scan-records.ts'

const stored = new Map<string, string>()
globalThis.localStorage = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, text: string) => void stored.set(key, text),
  clear: () => stored.clear(),
} as Storage

const windowEvents = new EventTarget()
globalThis.addEventListener = windowEvents.addEventListener.bind(windowEvents)

/** The user clicks the window, after having been in another. */
export const returnToWindow = (): void => void windowEvents.dispatchEvent(new Event('focus'))

type Scan = {
  readonly path: string
  readonly answer: (result?: Partial<ScanResult>) => void
  readonly refuse: (message: string) => void
}

let partial: (partial: ScanPartial) => void = () => {}
let advancedClosed: () => void = () => {}

/** The scans that the page has asked for, the latest one last. */
export const scans: Scan[] = []

const counts = { folderPath: '/exam', totalFiles: 1, dicomFiles: 1, displayableFiles: 1, documentFiles: 0 }

function scan(path: string | readonly string[]): Promise<ScanResult> {
  return new Promise((resolve, reject) => {
    scans.push({
      path: String(path),
      answer: (result) => resolve({ ...counts, rejectedFiles: 0, warnings: [], ...result }),
      refuse: (message) => reject(new Error(message)),
    })
  })
}

export const sendPartial = (instances: readonly InstanceRecord[], change: Partial<ScanPartial> = {}): void =>
  partial({ ...counts, instances, isDelta: false, phase: 'metadata', ...change })

export const sendAdvancedWindowClosed = (): void => advancedClosed()

/** Waits until the page has dealt with all answers that it has. */
export const settle = (): Promise<void> => new Promise((resolve) => setTimeout(resolve))

/** A promise that the test settles. */
export function answerLater<T>(): { readonly promise: Promise<T>; readonly answer: (value: T) => void } {
  let answer!: (value: T) => void
  const promise = new Promise<T>((resolve) => (answer = resolve))
  return { promise, answer }
}

export type HostReplies = Partial<Omit<Vexa, 'library'>> & { readonly library?: Partial<Vexa['library']> }

export function installHost({ library, ...replies }: HostReplies = {}): void {
  scans.length = 0
  // On a busy machine long work would be continued later. With a clock that stands still it is always done at once.
  vi.spyOn(performance, 'now').mockReturnValue(0)
  globalThis.vexa = {
    cancelScan: async () => {},
    closeAdvancedWindow: async () => ({ ok: true }),
    pinSeriesPaths: async () => ({ ok: true }),
    prepareDroppedCdMount: async () => ({ ok: false, code: 'NO_DISC' }),
    resolveDropPath: async (path) => ({ ok: true, path, kind: 'directory' }),
    scanFolder: scan,
    scanFolders: scan,
    scanFile: scan,
    onScanProgress: () => () => {},
    onScanPartial: (callback) => {
      partial = callback
      return () => {}
    },
    onSourceChanged: () => () => {},
    onCdFillProgress: () => () => {},
    onAdvancedWindowClosed: (callback) => {
      advancedClosed = callback
      return () => {}
    },
    ...replies,
    library: { list: async () => [], record: async () => ({}), ...library },
  } as Vexa
}

export function image(seriesInstanceUID: string, n = 1, more: Partial<InstanceRecord> = {}): InstanceRecord {
  return {
    filePath: `/exam/${seriesInstanceUID}/${n}`,
    studyInstanceUID: 'study',
    seriesInstanceUID,
    sopInstanceUID: `${seriesInstanceUID}.${n}`,
    modality: 'CT',
    hasPixelData: true,
    ...more,
  }
}
