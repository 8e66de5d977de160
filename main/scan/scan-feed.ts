/** What a running scan has found so far, and how the page hears of it: often enough to follow, never in a flood. */
import { isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { MAX_RECORDS_PER_PARTIAL } from '#shared/settings/limits.ts'
import type { ScanCounts, ScanPartial } from '#shared/studies/scan-records.ts'
import { pathKey } from '../access/path-key.ts'
import { createOmissionList, type OmissionList } from './scan-omissions.ts'
import type { ScanOptions } from './scan-options.ts'

export const FEED_INTERVAL_MS = 250

export type ScanFeed = {
  /** Stores the record in place of an earlier one of the same file. */
  put(record: InstanceRecord): void
  get(filePath: string): InstanceRecord | undefined
  records(): IterableIterator<InstanceRecord>
  /** Another file of the scan is dealt with. */
  countFile(): void
  /** Reading the headers of an announced series has ended. */
  countSeries(seriesUID: string, total: number): void
  /** Sends all that is still unsent; the last partial bears the phase. */
  flush(phase: ScanPartial['phase']): Promise<void>
  counts(): ScanCounts
  readonly omissions: OmissionList
}

export function openScanFeed(
  folderPath: string,
  { signal, onProgress, onPartial }: ScanOptions,
  announcedFiles?: number,
  omissions = createOmissionList(),
): ScanFeed {
  const records = new Map<string, InstanceRecord>()
  const unsent: InstanceRecord[] = []
  const enrichedSeriesUIDs: string[] = []
  let seriesEnrichedCount = 0
  let seriesEnrichedTotal: number | undefined
  let totalFiles = 0
  let displayableFiles = 0
  let documentFiles = 0
  let isDelta = false
  let lastSent = -Infinity
  let timer: NodeJS.Timeout | undefined

  const counts = () => ({ folderPath, totalFiles, dicomFiles: records.size, displayableFiles, documentFiles })

  /** More files than the DICOMDIR named may turn up. */
  const expected = () => (announcedFiles === undefined ? {} : { totalFilesExpected: Math.max(announcedFiles, totalFiles) })

  const count = (record: InstanceRecord | undefined, by: 1 | -1) => {
    if (record?.kind === 'document') documentFiles += by
    if (record?.seriesInstanceUID && isDisplayableInstance(record)) displayableFiles += by
  }

  const takeUnsent = () => unsent.splice(0, MAX_RECORDS_PER_PARTIAL)

  const sendPartial = (phase: ScanPartial['phase'], instances: readonly InstanceRecord[]) => {
    // A series is named no earlier than with the last of its records.
    const ready = unsent.length === 0 ? enrichedSeriesUIDs.splice(0) : []
    const series = seriesEnrichedTotal === undefined ? {} : { enrichedSeriesUIDs: ready, seriesEnrichedCount, seriesEnrichedTotal }
    const left = phase === 'complete' ? omissions.summary(records.values()) : {}
    onPartial?.({ ...counts(), instances, isDelta, phase, ...expected(), ...series, ...left })
    isDelta = true
  }

  const sendProgress = () => {
    onProgress?.({ filesProcessed: totalFiles, dicomFilesFound: records.size, ...expected() })
  }

  const send = () => {
    timer = undefined
    lastSent = performance.now()
    if (signal.aborted) return
    // A partial tells of the progress too.
    if (unsent.length > 0 || enrichedSeriesUIDs.length > 0) sendPartial('metadata', takeUnsent())
    else sendProgress()
    // The rest follows in turns of its own, so that the host answers others in between.
    if (unsent.length > 0) timer = setTimeout(send)
  }

  const sendSoon = () => {
    timer ??= setTimeout(send, Math.max(0, lastSent + FEED_INTERVAL_MS - performance.now()))
  }

  const sendNow = () => {
    clearTimeout(timer)
    timer = setTimeout(send)
  }

  return {
    counts,
    omissions,
    records: () => records.values(),
    get: (filePath) => records.get(pathKey(filePath)),
    put(record) {
      const key = pathKey(record.filePath)
      const isFirstToShow = displayableFiles === 0
      count(records.get(key), -1)
      count(record, 1)
      records.set(key, record)
      unsent.push(record)
      if (isFirstToShow && displayableFiles > 0) sendNow()
      else sendSoon()
    },
    countFile() {
      totalFiles++
      sendSoon()
    },
    countSeries(seriesUID, total) {
      enrichedSeriesUIDs.push(seriesUID)
      seriesEnrichedCount++
      seriesEnrichedTotal = total
      sendSoon()
    },
    async flush(phase) {
      clearTimeout(timer)
      timer = undefined
      for (;;) {
        signal.throwIfAborted()
        const instances = takeUnsent()
        const isLast = unsent.length === 0
        if (isLast) sendProgress()
        sendPartial(isLast || phase === 'bootstrap' ? phase : 'metadata', instances)
        if (isLast) return
        await new Promise((resolve) => setImmediate(resolve))
      }
    },
  }
}
