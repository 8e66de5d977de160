/** Tells the page what a running scan finds: often enough to follow, but not for each file. */
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { isSameObject } from '#shared/images/listed-object.ts'
import { MAX_RECORDS_PER_PARTIAL } from '#shared/settings/limits.ts'
import type { ScanCounts, ScanPartial } from '#shared/studies/scan-records.ts'
import { tellReplaced } from '../files/source-changes.ts'
import { mergeInstance } from '../headers/merge-instance.ts'
import { createFoundRecords } from './found-records.ts'
import { createOmissionList, type OmissionList } from './scan-omissions.ts'
import type { ScanOptions } from './scan-options.ts'

export const FEED_INTERVAL_MS = 250

export type ScanFeed = {
  /** Adds the record of a file. It replaces an earlier one of the same file. */
  put(record: InstanceRecord): void
  /**
   * Adds what the header of a file says, over what the DICOMDIR says of it. Answers false if the file is that of another disc. The
   * one that was meant is then refused, unless the DICOMDIR has listed it.
   */
  putHeader(header: InstanceRecord): Promise<boolean>
  /** False, which the window is told, if another disc or stick is in the place of the one that the scan began with. */
  isSameDisc(): Promise<boolean>
  /** Settles once all headers put so far are in the list or refused. */
  settled(): Promise<unknown>
  get(filePath: string): InstanceRecord | undefined
  records(): IterableIterator<InstanceRecord>
  /** Call once for each file that the scan has dealt with, whatever it holds. */
  countFile(): void
  /** Call when all headers of a series that the DICOMDIR lists have been read. `total` counts these series. */
  countSeries(seriesUID: string, total: number): void
  /** Tells the page, once, that the disc is slow to read. */
  noteSlow(): void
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
  hasSameDisc = async () => true,
): ScanFeed {
  const found = createFoundRecords()
  const unsent: InstanceRecord[] = []
  const enrichedSeriesUIDs: string[] = []
  const enriched = new Set<string>()
  let seriesEnrichedTotal: number | undefined
  let totalFiles = 0
  let isDelta = false
  let isSlow = false
  let lastSent = -Infinity
  let timer: NodeJS.Timeout | undefined
  /** Headers that the DICOMDIR does not confirm. */
  const doubtful = new Set<Promise<boolean>>()
  const settled = () => Promise.all(doubtful)

  const isSameDisc = async () => {
    const isSame = await hasSameDisc()
    if (!isSame && !signal.aborted) tellReplaced(folderPath)
    return isSame
  }

  let look: Promise<boolean> | undefined
  /** Looks once for all headers that have just been read together. It must be after they were read, or the disc could change in between. */
  const isStillSameDisc = () =>
    (look ??= Promise.resolve().then(() => {
      look = undefined
      return isSameDisc()
    }))

  const counts = () => ({ folderPath, totalFiles, ...found.counts() })

  /** The scan may find more files than the DICOMDIR has announced. */
  const expected = () => (announcedFiles === undefined ? {} : { totalFilesExpected: Math.max(announcedFiles, totalFiles) })

  const takeUnsent = () => unsent.splice(0, MAX_RECORDS_PER_PARTIAL)

  const sendPartial = (phase: ScanPartial['phase'], instances: readonly InstanceRecord[]) => {
    // The page takes a series for complete when it is named here, so its last records must not come later.
    const ready = unsent.length === 0 ? enrichedSeriesUIDs.splice(0) : []
    const series = seriesEnrichedTotal === undefined ? {} : { enrichedSeriesUIDs: ready, seriesEnrichedCount: enriched.size, seriesEnrichedTotal }
    const left = phase === 'complete' ? omissions.summary(found.all()) : {}
    onPartial?.({ ...counts(), instances, isDelta, phase, ...expected(), ...series, ...left })
    isDelta = true
  }

  const sendProgress = () => {
    onProgress?.({ filesProcessed: totalFiles, dicomFilesFound: found.counts().dicomFiles, ...expected(), ...(isSlow && { slowOpenHint: true }) })
  }

  const send = () => {
    timer = undefined
    lastSent = performance.now()
    if (signal.aborted) return
    // A partial also holds the figures of a progress message.
    if (unsent.length > 0 || enrichedSeriesUIDs.length > 0) sendPartial('metadata', takeUnsent())
    else sendProgress()
    // The rest is sent a moment later, so that the host can answer other requests in between.
    if (unsent.length > 0) timer = setTimeout(send)
  }

  const sendSoon = () => {
    timer ??= setTimeout(send, Math.max(0, lastSent + FEED_INTERVAL_MS - performance.now()))
  }

  const sendNow = () => {
    clearTimeout(timer)
    timer = setTimeout(send)
  }

  const put = (record: InstanceRecord) => {
    const hadImages = found.counts().displayableFiles > 0
    found.put(record)
    unsent.push(record)
    // The user waits for the first image, so it is not kept back.
    if (!hadImages && found.counts().displayableFiles > 0) sendNow()
    else sendSoon()
  }

  return {
    counts,
    omissions,
    records: found.all,
    get: found.get,
    put,
    async putHeader(header) {
      const listed = found.get(header.filePath)
      if (listed && isSameObject(listed, header)) {
        put(mergeInstance(listed, header))
        return true
      }
      // Either the DICOMDIR is wrong or incomplete, or the user has changed the disc while it was read.
      const decided = isStillSameDisc().then((isSame) => {
        if (isSame) put(header)
        else if (!listed) omissions.refuse(header.filePath, 'unreadable')
        doubtful.delete(decided)
        return isSame
      })
      doubtful.add(decided)
      return decided
    },
    isSameDisc,
    settled,
    countFile() {
      totalFiles++
      sendSoon()
    },
    countSeries(seriesUID, total) {
      enrichedSeriesUIDs.push(seriesUID)
      // More images of the series may be found later.
      enriched.add(seriesUID)
      seriesEnrichedTotal = total
      sendSoon()
    },
    noteSlow() {
      if (isSlow) return
      isSlow = true
      sendProgress()
    },
    async flush(phase) {
      await settled()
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
