/** Follows how the images of a disc get into memory, and says which one to read next. */
import { getInstanceFrameCount, isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { CdFillRow } from '#shared/studies/scan-records.ts'
import { parentSeriesUid } from '#shared/studies/series-queries.ts'
import { buildDicomIndex, type IndexSeries } from '#shared/studies/study-index.ts'
import { parseHeaderOfBytes } from '../../workers/header-parse/parse-file.ts'
import { reportMainIssue } from '../core/issue-reporter.ts'
import { logDisc, uidSuffix } from '../files/disc-log.ts'
import { mergeInstance } from '../headers/merge-instance.ts'
import type { ScanFeed } from '../scan/scan-feed.ts'
import { FILES_AROUND, filesAround } from './disc-order.ts'

export type DiscFill = {
  /** The file is to be read too, unless it holds no image: then false. Series are read in the order in which they come. */
  add(record: InstanceRecord): boolean
  /** Nothing once all have been read. */
  next(): string | undefined
  /** The file has been read, for whomever; without bytes, it could not be. */
  noteRead(file: string, bytes?: Uint8Array): void
  /** The user looks at this frame of the series row, counted from 0, or at this file. */
  lookAt(seriesUID: string, frame: number): void
  lookAtFile(file: string): void
  rows(): readonly CdFillRow[]
  /** Once the file is in memory: true. False once it is clear that it will not be. */
  whenRead(file: string): Promise<boolean>
  seriesOf(file: string): string | undefined
  /** Nothing more will be read ahead. */
  end(): void
  /** How often the drive had to leave a series that the user waited for: the first time after a change, and later. */
  strayReads(): { readonly leftover: number; readonly interleave: number }
}

type Series = {
  readonly uid: string
  readonly files: string[]
  readonly unread: Set<string>
  readonly failed: Set<string>
  /** As the page lists them, made again when a header has come. */
  rows?: readonly IndexSeries[]
}

export function createDiscFill(feed: ScanFeed, onSeriesRead: (seriesUID: string) => void = () => {}): DiscFill {
  const series = new Map<string, Series>()
  const seriesOfFile = new Map<string, Series>()
  /** Those that the user has looked at, the last one first. */
  let recent: readonly Series[] = []
  let lookedAt = ''
  let around: readonly string[] = []
  let isWarmDue = false
  let isLeftoverDue = false
  const strayReads = { leftover: 0, interleave: 0 }
  const waiting = new Map<string, ((isRead: boolean) => void)[]>()
  let isOver = false

  function rowsOf(group: Series): readonly IndexSeries[] {
    group.rows ??= buildDicomIndex(group.files.flatMap((file) => feed.get(file) ?? [])).patients
      .flatMap(({ studies }) => studies)
      .flatMap((study) => study.series)
    return group.rows
  }

  function lookAround(group: Series, file: string): void {
    if (file === lookedAt) return
    if (group !== recent[0]) {
      isLeftoverDue = recent.length > 0
      recent = [group, ...recent.filter((other) => other !== group)]
    }
    const row = rowsOf(group).find(({ instances }) => instances.some(({ filePath }) => filePath === file))
    const files = row?.instances.map(({ filePath }) => filePath) ?? [file]
    around = filesAround(files, files.indexOf(file), files.indexOf(lookedAt))
    lookedAt = file
    isWarmDue = true
    noteWarmth()
  }

  /** All that the user may scroll to next has been read. */
  function noteWarmth(): void {
    const [group] = recent
    if (!group || !isWarmDue || around.some((file) => group.unread.has(file))) return
    isWarmDue = false
    logDisc('windowWarm', { series: group.uid, loaded: group.files.length - group.unread.size, windowSize: FILES_AROUND })
  }

  function countStray(group: Series): void {
    const [current] = recent
    if (!current || current === group || current.unread.size === 0) return
    const kind = isLeftoverDue ? 'leftover' : 'interleave'
    strayReads[kind]++
    logDisc(kind, { owner: uidSuffix(current.uid), series: uidSuffix(group.uid) })
    isLeftoverDue = false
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
      const near = around.find((file) => recent[0]?.unread.has(file))
      if (near !== undefined) return near
      const group = [...recent, ...series.values()].find(({ unread }) => unread.size > 0)
      return group?.unread.values().next().value
    },
    noteRead(file, bytes) {
      const group = seriesOfFile.get(file)
      if (!group || isOver) return
      countStray(group)
      const parsed = bytes && parseHeaderOfBytes(file, bytes).instance
      if (parsed) {
        feed.put(mergeInstance(feed.get(file), parsed))
        group.rows = undefined
      }
      // A scratched disc may give a file at the second try.
      if (bytes) group.failed.delete(file)
      else group.failed.add(file)
      if (!group.unread.delete(file)) return
      noteWarmth()
      if (!bytes) reportMainIssue('slice_read_failed', group.uid)
      feed.countFile()
      if (group.unread.size === 0) onSeriesRead(group.uid)
      for (const settle of waiting.get(file) ?? []) settle(bytes !== undefined)
      waiting.delete(file)
    },
    lookAt(seriesUID, frame) {
      const group = series.get(parentSeriesUid(seriesUID))
      if (!group || group.unread.size === 0) return
      const row = rowsOf(group).find(({ seriesInstanceUID }) => seriesInstanceUID === seriesUID) ?? rowsOf(group)[0]
      const file = row && fileOfFrame(row, frame)
      if (file) lookAround(group, file)
    },
    lookAtFile(file) {
      const group = seriesOfFile.get(file)
      if (group) lookAround(group, file)
    },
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
    strayReads: () => strayReads,
  }
}

/** Past the end, the last file. */
function fileOfFrame({ instances }: IndexSeries, frame: number): string | undefined {
  let left = frame
  for (const instance of instances) {
    left -= getInstanceFrameCount(instance)
    if (left < 0) return instance.filePath
  }
  return instances.at(-1)?.filePath
}
