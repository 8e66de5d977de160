/** Collects the files that a scan leaves out and that the user may miss, so that the page can name them. */
import path from 'node:path'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { compareTexts } from '#shared/images/record-order.ts'
import type { FileRefusal, ScanOmissions } from '#shared/studies/scan-records.ts'
import type { HeaderRefusal } from '../../workers/header-parse/parse-file.ts'

const MAX_REFUSALS = 100

export type OmissionList = {
  /** Call for each file that cannot be listed. Files that nobody misses, such as programs, are not collected. */
  refuse(filePath: string, reason: HeaderRefusal | FileRefusal['reason']): void
  /** Call for each link, and for each folder that cannot be read. */
  skip(skipped: string, reason: 'unreadable' | 'link'): void
  /** Call when the scan ends early because there are more files than the limit allows. */
  stopAt(fileLimit: number): void
  /** `listed` are all records of the scan; whether some omissions matter depends on them. */
  summary(listed: Iterable<InstanceRecord>): ScanOmissions
  warnings(): string[]
}

export function createOmissionList(): OmissionList {
  const refusals: FileRefusal[] = []
  /** Links, archives and empty files: whether the user misses them depends on what else the scan has found. */
  const doubtful: FileRefusal[] = []
  let refusedFiles = 0
  let unreadableFolders = 0
  let fileLimit: number | undefined

  function add(filePath: string, reason: FileRefusal['reason']): void {
    refusedFiles++
    if (refusals.length < MAX_REFUSALS) refusals.push({ filePath, reason })
  }

  return {
    refuse(filePath, reason) {
      // The directory of a disc holds no image, even if it is damaged.
      if (/^dicomdir$/i.test(path.basename(filePath))) return
      if (reason === 'notDicom' && /\.zip$/i.test(filePath)) return void doubtful.push({ filePath, reason: 'archive' })
      const isNamedImage = /\.(dcm|dicom)$/i.test(filePath)
      if (reason === 'directory' || (reason === 'notDicom' && !isNamedImage)) return
      if (reason === 'empty' && !isNamedImage) doubtful.push({ filePath, reason })
      else add(filePath, reason)
    },
    skip(skipped, reason) {
      if (reason === 'link') return void doubtful.push({ filePath: skipped, reason })
      unreadableFolders++
      add(skipped, reason)
    },
    stopAt: (limit) => void (fileLimit = limit),
    summary(listed) {
      const missed = doubtful.length > 0 ? amongImages(doubtful, listed) : []
      const all = [...refusals, ...missed].slice(0, MAX_REFUSALS)
      return {
        refusedFiles: refusedFiles + missed.length,
        refusals: all.toSorted((left, right) => compareTexts(left.filePath, right.filePath)),
        ...(fileLimit === undefined ? {} : { fileLimit }),
      }
    },
    warnings: () => [
      ...(fileLimit === undefined ? [] : [`Scan stopped after ${fileLimit} files to avoid runaway folders.`]),
      ...(unreadableFolders > 0 ? [`${unreadableFolders} folder(s) could not be read and were skipped.`] : []),
    ],
  }
}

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
