/** Collects the files that a scan leaves out and that the user may miss, so that the page can name them. */
import path from 'node:path'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { compareTexts } from '#shared/images/record-order.ts'
import type { FileRefusal, ScanOmissions } from '#shared/studies/scan-records.ts'
import type { HeaderRefusal } from '../../workers/header-parse/parse-file.ts'

const MAX_REFUSALS = 100

/** Files refused for one of these reasons may only have been incomplete, as while somebody copies them. */
const MAY_PASS: ReadonlySet<FileRefusal['reason']> = new Set(['unreadable', 'notDicom', 'empty', 'unparsable', 'unidentified', 'missing'])

const isNamedImage = (filePath: string) => /\.(dcm|dicom)$/i.test(filePath)

export type OmissionList = {
  /** Call for each file that cannot be listed. Files that nobody misses, such as programs, are not collected. */
  refuse(filePath: string, reason: HeaderRefusal | FileRefusal['reason']): void
  /** Call when a refused file can be listed after all. */
  admit(filePath: string): void
  /** The refused files that may be whole later. */
  incomplete(): string[]
  /** Call for each link, and for each folder that cannot be read. */
  skip(skipped: string, reason: 'unreadable' | 'link'): void
  /** Call when the scan ends early because there are more files than the limit allows. */
  stopAt(fileLimit: number): void
  /** `listed` are all records of the scan; whether some omissions matter depends on them. */
  summary(listed: Iterable<InstanceRecord>): ScanOmissions
  warnings(): string[]
}

export function createOmissionList(): OmissionList {
  const refused = new Map<string, FileRefusal['reason']>()
  /** Links, archives and empty files: whether the user misses them depends on what else the scan has found. */
  const doubtful = new Map<string, FileRefusal['reason']>()
  let unreadableFolders = 0
  let fileLimit: number | undefined

  return {
    refuse(filePath, reason) {
      // The directory of a disc holds no image, even if it is damaged.
      if (/^dicomdir$/i.test(path.basename(filePath))) return
      if (reason === 'notDicom' && /\.zip$/i.test(filePath)) return void doubtful.set(filePath, 'archive')
      if (reason === 'directory' || (reason === 'notDicom' && !isNamedImage(filePath))) return
      const list = reason === 'empty' && !isNamedImage(filePath) ? doubtful : refused
      list.set(filePath, reason)
    },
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
    summary(listed) {
      const missed = doubtful.size > 0 ? amongImages(refusalsOf(doubtful), listed) : []
      const all = [...refusalsOf(refused), ...missed]
      return {
        refusedFiles: all.length,
        refusals: all.slice(0, MAX_REFUSALS).toSorted((left, right) => compareTexts(left.filePath, right.filePath)),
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

/**
 * Programs are full of links and empty files that nobody misses, so these count only in folders that hold images. When the
 * scan has found no images at all, its links and archives may lead to them.
 */
function amongImages(doubtful: readonly FileRefusal[], listed: Iterable<InstanceRecord>): readonly FileRefusal[] {
  const folders = new Set<string>()
  for (const { filePath } of listed) folders.add(path.dirname(filePath))
  if (folders.size === 0) return doubtful.filter(({ reason }) => reason !== 'empty')
  return doubtful.filter(
    ({ filePath, reason }) => reason !== 'archive' && folders.has(path.dirname(filePath)) && !path.basename(filePath).startsWith('.'),
  )
}
