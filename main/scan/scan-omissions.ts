/** Collects the files that a scan leaves out and that the user may miss, so that the page can name them. */
import path from 'node:path'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { compareTexts } from '#shared/images/record-order.ts'
import type { FileRefusal, ScanOmissions } from '#shared/studies/scan-records.ts'
import type { HeaderRefusal } from '../../workers/header-parse/parse-file.ts'
import { isUnderRoot } from '../access/path-key.ts'

const MAX_REFUSALS = 100

/** Files refused for one of these reasons may only have been incomplete, as while somebody copies them. */
const MAY_PASS: ReadonlySet<FileRefusal['reason']> = new Set(['unreadable', 'notDicom', 'empty', 'unparsable', 'unidentified', 'missing', 'abandoned'])

/** Files refused for one of these reasons are no slices of the series beside them. Any other one may be. */
const IN_NO_OTHER_SERIES: ReadonlySet<FileRefusal['reason']> = new Set(['tooLarge', 'unidentified', 'link', 'archive'])

const isNamedImage = (filePath: string) => /\.(dcm|dicom)$/i.test(filePath)

export type OmissionList = {
  /** Call for each file that cannot be listed, with its series if that is known. Files that nobody misses, such as programs, are not collected. */
  refuse(filePath: string, reason: HeaderRefusal | FileRefusal['reason'], seriesInstanceUID?: string): void
  /** Call when what was opened there has gone, so that any series of it may lack images. */
  lose(folder: string): void
  /** Call when the series lacks images that no refused file stands for. */
  cut(seriesInstanceUID: string): void
  /** Call when a refused file can be listed after all. */
  admit(filePath: string): void
  /** The refused files that may be whole later. */
  incomplete(): string[]
  /** Call for each link, and for each folder that cannot be read. */
  skip(skipped: string, reason: 'unreadable' | 'link'): void
  /** Call when the scan ends early because there are more files than the limit allows. */
  stopAt(fileLimit: number): void
  /** `records` are all that the scan has listed; whether some omissions matter depends on them. */
  summary(records: Iterable<InstanceRecord>): ScanOmissions
  warnings(): string[]
}

export function createOmissionList(): OmissionList {
  const refused = new Map<string, FileRefusal['reason']>()
  /** Links, archives and empty files: whether the user misses them depends on what else the scan has found. */
  const doubtful = new Map<string, FileRefusal['reason']>()
  const seriesOfRefused = new Map<string, string>()
  /** Folders with the directory of a disc. An archive beside it is part of the disc's own programs. */
  const discs = new Set<string>()
  const lost = new Set<string>()
  const cut = new Set<string>()
  let unreadableFolders = 0
  let fileLimit: number | undefined

  return {
    refuse(filePath, reason, seriesInstanceUID) {
      // The directory of a disc holds no image, even if it is damaged.
      if (/^dicomdir$/i.test(path.basename(filePath))) return void discs.add(path.dirname(filePath))
      if (reason === 'notDicom' && /\.zip$/i.test(filePath)) return void doubtful.set(filePath, 'archive')
      if (reason === 'directory' || (reason === 'notDicom' && !isNamedImage(filePath))) return
      const list = reason === 'empty' && !isNamedImage(filePath) ? doubtful : refused
      list.set(filePath, reason)
      if (seriesInstanceUID) seriesOfRefused.set(filePath, seriesInstanceUID)
    },
    lose: (folder) => void lost.add(folder),
    cut: (seriesInstanceUID) => void cut.add(seriesInstanceUID),
    admit(filePath) {
      refused.delete(filePath)
      doubtful.delete(filePath)
    },
    incomplete: () => [...refused, ...doubtful].filter(([, reason]) => MAY_PASS.has(reason)).map(([filePath]) => filePath),
    skip(skipped, reason) {
      if (reason === 'link') return void doubtful.set(skipped, reason)
      unreadableFolders++
      refused.set(skipped, reason)
    },
    stopAt: (limit) => void (fileLimit = limit),
    summary(records) {
      const listed = refused.size + doubtful.size + lost.size > 0 ? [...records] : []
      const missed = doubtful.size > 0 ? amongImages(refusalsOf(doubtful), listed, discs) : []
      const all = [...refusalsOf(refused), ...missed]
      const beside = all.filter(({ filePath, reason }) => !seriesOfRefused.has(filePath) && !IN_NO_OTHER_SERIES.has(reason))
      const known = all.flatMap(({ filePath }) => seriesOfRefused.get(filePath) ?? [])
      const cutSeriesUIDs = [...new Set([...cut, ...known, ...seriesWithin(listed, new Set(beside.map(({ filePath }) => path.dirname(filePath))), [...lost])])]
      return {
        refusedFiles: all.length,
        refusals: all.slice(0, MAX_REFUSALS).toSorted((left, right) => compareTexts(left.filePath, right.filePath)),
        ...(cutSeriesUIDs.length > 0 && { cutSeriesUIDs }),
        ...(fileLimit === undefined ? {} : { fileLimit }),
      }
    },
    warnings: () => [
      ...(fileLimit === undefined ? [] : [`Scan stopped after ${fileLimit} files to avoid runaway folders.`]),
      ...(unreadableFolders > 0 ? [`${unreadableFolders} folder(s) could not be read and were skipped.`] : []),
    ],
  }
}

const refusalsOf = (reasons: ReadonlyMap<string, FileRefusal['reason']>): FileRefusal[] =>
  Array.from(reasons, ([filePath, reason]) => ({ filePath, reason }))

/** The series that have images in one of the folders itself, or anywhere below one of the lost ones. */
function seriesWithin(listed: readonly InstanceRecord[], folders: ReadonlySet<string>, lost: readonly string[]): ReadonlySet<string> {
  const series = new Set<string>()
  if (folders.size + lost.length === 0) return series
  for (const { filePath, seriesInstanceUID } of listed) {
    if (!seriesInstanceUID || series.has(seriesInstanceUID)) continue
    if (folders.has(path.dirname(filePath)) || lost.some((folder) => isUnderRoot(filePath, folder))) series.add(seriesInstanceUID)
  }
  return series
}

/**
 * Programs are full of links, archives and empty files that nobody misses, so these count only in folders that hold images. An archive
 * may also be another patient's, beside the folders of those who are unpacked already. When the scan has found no images at all, its
 * links and archives may lead to them.
 */
function amongImages(doubtful: readonly FileRefusal[], listed: readonly InstanceRecord[], discs: ReadonlySet<string>): readonly FileRefusal[] {
  const folders = new Set(listed.map(({ filePath }) => path.dirname(filePath)))
  if (folders.size === 0) return doubtful.filter(({ reason }) => reason !== 'empty')
  const above = new Set<string>()
  for (const folder of folders) for (let each = folder; !above.has(each); each = path.dirname(each)) above.add(each)
  return doubtful.filter(({ filePath, reason }) => {
    const folder = path.dirname(filePath)
    const isAmong = reason === 'archive' ? above.has(folder) && !discs.has(folder) : folders.has(folder)
    return isAmong && !path.basename(filePath).startsWith('.')
  })
}
