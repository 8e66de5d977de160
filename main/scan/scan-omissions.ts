/** What a scan leaves out and has to say so, since somebody may miss it. */
import path from 'node:path'
import type { InstanceRecord } from '#shared/instance-record.ts'
import { compareTexts } from '#shared/record-order.ts'
import type { FileRefusal, ScanOmissions } from '#shared/scan-records.ts'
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
  const links: string[] = []
  let refusedFiles = 0
  let unreadableFolders = 0
  let fileLimit: number | undefined

  function add(filePath: string, reason: FileRefusal['reason']): void {
    refusedFiles++
    if (refusals.length < MAX_REFUSALS) refusals.push({ filePath, reason })
  }

  return {
    refuse(filePath, reason) {
      if (reason === 'directory' || (reason === 'notDicom' && !/\.(dcm|dicom)$/i.test(filePath))) return
      add(filePath, reason)
    },
    skip(place, reason) {
      if (reason === 'link') return void links.push(place)
      unreadableFolders++
      add(place, reason)
    },
    stopAt: (limit) => void (fileLimit = limit),
    summary(listed) {
      const missed = links.length > 0 ? linksAmongImages(links, listed) : []
      const all = [...refusals, ...missed.map((filePath) => ({ filePath, reason: 'link' as const }))].slice(0, MAX_REFUSALS)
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

/** Programs are full of links that nobody misses; beside images, or where there are none at all, one may stand for an image. */
function linksAmongImages(links: readonly string[], listed: Iterable<InstanceRecord>): readonly string[] {
  const folders = new Set<string>()
  for (const { filePath } of listed) folders.add(path.dirname(filePath))
  return folders.size === 0 ? links : links.filter((link) => folders.has(path.dirname(link)))
}
