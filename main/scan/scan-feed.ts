/** Tells the page what a running scan finds: often enough to follow, but not for each file. */
import { isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { isSameObject } from '#shared/images/listed-object.ts'
import { MAX_RECORDS_PER_PARTIAL } from '#shared/settings/limits.ts'
import type { ScanCounts, ScanPartial } from '#shared/studies/scan-records.ts'
import { isUnderRoot } from '../access/path-key.ts'
import { tellReplaced } from '../files/source-changes.ts'
import { mergeInstance } from '../headers/merge-instance.ts'
import { createFoundRecords } from './found-records.ts'
import { findSource, type WatchedSource } from './watched-source.ts'
import { createOmissionList, type OmissionList } from './scan-omissions.ts'
import type { ScanOptions } from './scan-options.ts'

export const FEED_INTERVAL_MS = 250

export type ScanFeed = {
  /** Adds the record of a file. It replaces an earlier one of the same file. */
  put(record: InstanceRecord): void
  /**
   * Adds what the header of a file says, over what the DICOMDIR says of it. What the DICOMDIR does not confirm is held back until the
   * list is sent: if its source is no longer the same then, the file that was meant is refused, unless the DICOMDIR has listed it.
   */
  putHeader(header: InstanceRecord): void
  /** Answers of which files the source is still the one that was opened. The window is told of each that is not. */
  look(): Promise<(filePath: string) => boolean>
  /** Settles once all headers put so far are in the list or refused. */
  settled(): Promise<void>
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
  sources: readonly WatchedSource[] = [],
  announcedFiles?: number,
  omissions = createOmissionList(),
): ScanFeed {
  const found = createFoundRecords()
  const unsent: InstanceRecord[] = []
  const enrichedSeriesUIDs: string[] = []
  const enriched = new Set<string>()
  let seriesEnrichedTotal: number | undefined
  let totalFiles = 0
  let isDelta = false
  let isSlow = false
  let hasImage = false
  let lastSent = -Infinity
  let timer: NodeJS.Timeout | undefined
  const sourceOf = findSource(sources)
  /** Headers read since the last look at their source. It must be after they were read, or a stick could be exchanged in between. */
  const unconfirmed = new Map<WatchedSource | undefined, InstanceRecord[]>()
  let confirming = Promise.resolve()

  /** Those found in the source so far. While there are none, the files of the other sources have to tell: they may be folders of one stick. */
  const listedIn = ({ folder }: WatchedSource) => {
    const own = [...found.all()].filter(({ filePath }) => isUnderRoot(filePath, folder))
    return own.length > 0 ? own : found.all()
  }

  const isSame = async (source: WatchedSource | undefined) => {
    if (!source || (await source.isSame(() => listedIn(source)))) return true
    if (!signal.aborted) tellReplaced(source.folder)
    return false
  }

  const look = async () => {
    const same = new Set<WatchedSource | undefined>(sources)
    await Promise.all(sources.map(async (source) => (await isSame(source)) || same.delete(source)))
    return (filePath: string) => sources.length === 0 || same.has(sourceOf(filePath))
  }

  const confirmWaiting = async () => {
    const waiting = [...unconfirmed]
    unconfirmed.clear()
    for (const [source, headers, isListed] of await Promise.all(waiting.map(async ([source, headers]) => [source, headers, await isSame(source)] as const))) {
      if (source && !isListed) omissions.lose(source.folder)
      for (const header of headers) {
        if (isListed) add(header)
        else if (!found.get(header.filePath)) omissions.refuse(header.filePath, 'unreadable')
      }
    }
  }
  const settled = () => (confirming = confirming.then(confirmWaiting))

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
    if (unconfirmed.size > 0) void settled().then(sendFound)
    else sendFound()
  }

  const sendFound = () => {
    if (signal.aborted) return
    // A partial also holds the figures of a progress message.
    if (unsent.length > 0 || enrichedSeriesUIDs.length > 0) sendPartial('metadata', takeUnsent())
    else sendProgress()
    // The rest is sent a moment later, so that the host can answer other requests in between.
    if (unsent.length > 0) sendNow()
  }

  const sendSoon = () => {
    timer ??= setTimeout(send, Math.max(0, lastSent + FEED_INTERVAL_MS - performance.now()))
  }

  const sendNow = () => {
    clearTimeout(timer)
    timer = setTimeout(send)
  }

  const add = (record: InstanceRecord) => {
    found.put(record)
    unsent.push(record)
  }

  const sendFor = (record: InstanceRecord) => {
    if (hasImage || !record.seriesInstanceUID || !isDisplayableInstance(record)) return sendSoon()
    // The user waits for the first image, so it is not kept back.
    hasImage = true
    sendNow()
  }

  const put = (record: InstanceRecord) => {
    add(record)
    sendFor(record)
  }

  return {
    counts,
    omissions,
    records: found.all,
    get: found.get,
    put,
    putHeader(header) {
      const listed = found.get(header.filePath)
      if (listed && isSameObject(listed, header)) return put(mergeInstance(listed, header))
      // Either the DICOMDIR is wrong or incomplete, or the user has changed the disc while it was read.
      const source = sourceOf(header.filePath)
      const waiting = unconfirmed.get(source) ?? []
      if (waiting.push(header) === 1) unconfirmed.set(source, waiting)
      // To list them all at the end of a quick scan would make it longer.
      if (waiting.length === MAX_RECORDS_PER_PARTIAL) void settled()
      sendFor(header)
    },
    look,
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
      // Nothing leaves by itself meanwhile.
      clearTimeout(timer)
      await settled()
      if (phase === 'complete') {
        // A series may also lack files that were never found, because their source had gone by then.
        const isThere = await look()
        for (const { folder } of sources) if (!isThere(folder)) omissions.lose(folder)
      }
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
