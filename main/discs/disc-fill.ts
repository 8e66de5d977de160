/** Follows which images of a disc have been read into memory, and says which one to read next. */
import { getInstanceFrameCount, isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { CdFillRow } from '#shared/studies/scan-records.ts'
import { parentSeriesUid } from '#shared/studies/series-queries.ts'
import { buildDicomIndex, type IndexSeries } from '#shared/studies/study-index.ts'
import { parseHeaderOfBytes } from '../../workers/header-parse/parse-file.ts'
import { reportMainIssue } from '../core/issue-reporter.ts'
import type { ScanFeed } from '../scan/scan-feed.ts'
import { createDiscFocus } from './disc-focus.ts'

export type DiscFill = {
  /** Answers whether the file holds an image, and so is to be read. Series are read in the order in which they were added. */
  add(record: InstanceRecord): boolean
  /** Answers the file that is to be read ahead next, or undefined once all have been read. */
  next(): string | undefined
  /** Call when the file has been read, whether ahead or for a page; without bytes when that failed. */
  noteRead(file: string, bytes?: Uint8Array): void
  /** The user views this frame of the series row, counted from 0. */
  focusOn(seriesUID: string, frame: number): void
  focusOnFile(file: string): void
  rows(): readonly CdFillRow[]
  /** Settles with true once the file is in memory, and with false once it is clear that it will not be. */
  whenRead(file: string): Promise<boolean>
  seriesOf(file: string): string | undefined
  /** Call when nothing more will be read ahead. */
  end(): void
  strayReads: ReturnType<typeof createDiscFocus>['strayReads']
}

type Series = {
  readonly uid: string
  readonly files: string[]
  readonly unread: Set<string>
  readonly failed: Set<string>
  /** As the page lists them. Undefined after a header has come, which may change them. */
  rows?: readonly IndexSeries[]
}

export function createDiscFill(feed: ScanFeed, onSeriesRead: (seriesUID: string) => void = () => {}): DiscFill {
  const series = new Map<string, Series>()
  const seriesOfFile = new Map<string, Series>()
  const focus = createDiscFocus<Series>()
  const waiting = new Map<string, ((isRead: boolean) => void)[]>()
  let isOver = false

  function rowsOf(group: Series): readonly IndexSeries[] {
    group.rows ??= buildDicomIndex(group.files.flatMap((file) => feed.get(file) ?? [])).patients
      .flatMap(({ studies }) => studies)
      .flatMap((study) => study.series)
    return group.rows
  }

  function focusOnFile(file: string): void {
    const group = seriesOfFile.get(file)
    if (!group) return
    focus.moveTo(group, file, () => {
      const row = rowsOf(group).find(({ instances }) => instances.some(({ filePath }) => filePath === file))
      return [...new Set(row?.instances.map(({ filePath }) => filePath) ?? [file])]
    })
  }

  return {
    add(record) {
      const { filePath, seriesInstanceUID: uid } = record
      if (!uid || !isDisplayableInstance(record) || seriesOfFile.has(filePath)) return false
      const group = series.get(uid) ?? { uid, files: [], unread: new Set<string>(), failed: new Set<string>() }
      series.set(uid, group)
      seriesOfFile.set(filePath, group)
      group.files.push(filePath)
      group.unread.add(filePath)
      group.rows = undefined
      return true
    },
    next() {
      const inFocus = focus.next()
      if (inFocus !== undefined) return inFocus
      for (const { unread } of series.values()) if (unread.size > 0) return unread.values().next().value
      return undefined
    },
    noteRead(file, bytes) {
      const group = seriesOfFile.get(file)
      if (!group || isOver) return
      focus.countStray(group)
      const parsed = bytes && parseHeaderOfBytes(file, bytes).instance
      if (parsed) {
        feed.putHeader(parsed)
        group.rows = undefined
      }
      // A file that a scratched disc refused at first may still be read later.
      if (bytes) group.failed.delete(file)
      else group.failed.add(file)
      if (!group.unread.delete(file)) return
      focus.noteWarmth()
      if (!bytes) reportMainIssue('slice_read_failed', group.uid)
      feed.countFile()
      if (group.unread.size === 0) onSeriesRead(group.uid)
      for (const settle of waiting.get(file) ?? []) settle(bytes !== undefined)
      waiting.delete(file)
    },
    focusOn(seriesUID, frame) {
      const group = series.get(parentSeriesUid(seriesUID))
      if (!group || group.unread.size === 0) return
      const row = rowsOf(group).find(({ seriesInstanceUID }) => seriesInstanceUID === seriesUID) ?? rowsOf(group)[0]
      const file = row && fileOfFrame(row, frame)
      if (file) focusOnFile(file)
    },
    focusOnFile,
    rows: () =>
      [...series.values()].map(({ uid, files, unread, failed }) => ({
        seriesUID: uid, loaded: files.length - unread.size - failed.size, total: files.length, ...(failed.size > 0 && { failed: failed.size }),
      })),
    whenRead: (file) =>
      new Promise((resolve) => {
        const group = seriesOfFile.get(file)
        if (group?.unread.has(file) && !isOver) waiting.set(file, [...(waiting.get(file) ?? []), resolve])
        else resolve(group !== undefined && !group.unread.has(file) && !group.failed.has(file))
      }),
    seriesOf: (file) => seriesOfFile.get(file)?.uid,
    end() {
      isOver = true
      for (const settle of [...waiting.values()].flat()) settle(false)
      waiting.clear()
    },
    strayReads: focus.strayReads,
  }
}

/** The file that holds the frame; for a number beyond the last frame, the last file. */
function fileOfFrame({ instances }: IndexSeries, frame: number): string | undefined {
  let left = frame
  for (const instance of instances) {
    left -= getInstanceFrameCount(instance)
    if (left < 0) return instance.filePath
  }
  return instances.at(-1)?.filePath
}
