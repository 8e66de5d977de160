/** What a scan leaves out and has to say so, since somebody may miss it. */
import path from 'node:path'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { compareTexts } from '#shared/images/record-order.ts'
import type { FileRefusal, ScanOmissions } from '#shared/studies/scan-records.ts'
import type { HeaderRefusal } from '../../workers/header-parse/parse-file.ts'

const MAX_REFUSALS = 100

export type OmissionList = {
  /** A file without a record; not all of them are missed. */
  refuse(filePath: string, reason: HeaderRefusal | FileRefusal['reason']): void
  /** What a walk passes by. */
  skip(place: string, reason: 'unreadable' | 'link'): void
  /** There are more files than may be looked at. */
  stopAt(fileLimit: number): void
  /** Given all that is listed. */
  summary(listed: Iterable<InstanceRecord>): ScanOmissions
  warnings(): string[]
}

export function createOmissionList(): OmissionList {
  const refusals: FileRefusal[] = []
  /** What stands for an image only where images are. */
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
      if (reason === 'notDicom' && /\.zip$/i.test(filePath)) return void doubtful.push({ filePath, reason: 'archive' })
      const isNamedImage = /\.(dcm|dicom)$/i.test(filePath)
      if (reason === 'directory' || (reason === 'notDicom' && !isNamedImage)) return
      if (reason === 'empty' && !isNamedImage) doubtful.push({ filePath, reason })
      else add(filePath, reason)
    },
    skip(place, reason) {
      if (reason === 'link') return void doubtful.push({ filePath: place, reason })
      unreadableFolders++
      add(place, reason)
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

/** Programs are full of links and empty files that nobody misses. A folder of links or archives alone may be one of images. */
function amongImages(doubtful: readonly FileRefusal[], listed: Iterable<InstanceRecord>): readonly FileRefusal[] {
  const folders = new Set<string>()
  for (const { filePath } of listed) folders.add(path.dirname(filePath))
  if (folders.size === 0) return doubtful.filter(({ reason }) => reason !== 'empty')
  return doubtful.filter(
    ({ filePath, reason }) => reason !== 'archive' && folders.has(path.dirname(filePath)) && !path.basename(filePath).startsWith('.'),
  )
}
