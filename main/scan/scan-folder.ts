/** Every DICOM file below the chosen folders. */
import path from 'node:path'
import { MAX_SCAN_FILES } from '#shared/limits.ts'
import type { FileRefusal, ScanResult } from '#shared/scan-records.ts'
import { isUnderRoot } from '../access/path-key.ts'
import { reportMainIssue } from '../core/issue-reporter.ts'
import { untilAborted } from '../core/until-aborted.ts'
import { walkFiles } from '../files/walk-files.ts'
import { readDicomdir } from '../headers/dicomdir.ts'
import { findDicomdir } from '../headers/find-dicomdir.ts'
import { readHeaders, type HeaderFile } from '../headers/read-headers.ts'
import { readHeadersOfDicomdir } from './enrichment.ts'
import { prefetchImages } from './folder-prefetch.ts'
import { openScanFeed } from './scan-feed.ts'
import type { ScanOptions } from './scan-options.ts'

const MAX_REFUSALS = 100

/** Lists what a DICOMDIR names at once and reads the files afterwards; without one it reads the files first. */
export function scanFolder(folder: string, options: ScanOptions): Promise<ScanResult> {
  const scan = async () => (await listDicomdir(folder, options)) ?? walkFolders([folder], options)
  return untilAborted(options.signal, scan())
}

/** One result for several folders, whatever DICOMDIR they hold. */
export function scanFolders(folders: readonly string[], options: ScanOptions): Promise<ScanResult> {
  return untilAborted(options.signal, walkFolders(folders, options))
}

async function walkFolders(folders: readonly string[], options: ScanOptions): Promise<ScanResult> {
  const { signal, maxFiles = MAX_SCAN_FILES } = options
  const feed = openScanFeed(folders[0] ?? '', options)
  const warnings: string[] = []
  const refusals: FileRefusal[] = []
  let unreadableFolders = 0
  let rejectedFiles = 0
  let refusedFiles = 0
  let fileLimit: number | undefined

  const refuse = (filePath: string, reason: FileRefusal['reason']) => {
    refusedFiles++
    if (refusals.length < MAX_REFUSALS) refusals.push({ filePath, reason })
  }

  const skipFolder = (folder: string) => {
    unreadableFolders++
    refuse(folder, 'unreadable')
  }

  async function* filesToRead(): AsyncGenerator<HeaderFile[], void> {
    let listed = 0
    for (const folder of withoutNested(folders)) {
      for await (const batch of walkFiles(path.resolve(folder), skipFolder)) {
        yield batch.slice(0, maxFiles - listed).map((filePath) => ({ filePath }))
        listed += batch.length
        if (listed <= maxFiles) continue
        fileLimit = maxFiles
        warnings.push(`Scan stopped after ${maxFiles} files to avoid runaway folders.`)
        return
      }
    }
  }

  await readHeaders(filesToRead(), signal, ({ filePath }, { instance, refusal }) => {
    if (instance) feed.put(instance)
    else rejectedFiles++
    feed.countFile()
    if (refusal && isUnexpected(filePath, refusal)) refuse(filePath, refusal)
  })
  if (unreadableFolders > 0) warnings.push(`${unreadableFolders} folder(s) could not be read and were skipped.`)
  await feed.flush('complete')
  void prefetchImages(feed.records(), signal, options.onPrefetch)
  return { ...feed.counts(), rejectedFiles, refusedFiles, refusals, fileLimit, warnings }
}

function isUnexpected(filePath: string, reason: FileRefusal['reason']): boolean {
  if (reason === 'notDicom') return /\.(dcm|dicom)$/i.test(filePath)
  return reason !== 'unidentified' || path.basename(filePath).toUpperCase() !== 'DICOMDIR'
}

/** A folder inside another one is read with that one. */
function withoutNested(folders: readonly string[]): string[] {
  const outermost: string[] = []
  for (const folder of folders) {
    if (outermost.some((other) => isUnderRoot(folder, other))) continue
    outermost.splice(0, outermost.length, ...outermost.filter((other) => !isUnderRoot(other, folder)), folder)
  }
  return outermost
}

/** Nothing when there is no DICOMDIR, or none of the files that it names. What they hold is read afterwards. */
export async function listDicomdir(folder: string, options: ScanOptions, readListed = readHeadersOfDicomdir): Promise<ScanResult | undefined> {
  const { maxFiles = MAX_SCAN_FILES } = options
  const dicomdir = await findDicomdir(path.resolve(folder))
  if (!dicomdir) return undefined
  const { records: named, missingFiles } = await readDicomdir(dicomdir, path.resolve(folder)).catch(() => ({ records: [], missingFiles: [] }))
  if (named.length === 0) {
    reportMainIssue('dicomdir_read_failed')
    return undefined
  }
  const records = named.slice(0, maxFiles)
  const warnings = [`Indexed ${records.length} file(s) via DICOMDIR (${path.basename(dicomdir)}).`]
  const fileLimit = named.length > maxFiles ? maxFiles : undefined
  if (fileLimit) warnings.push(`Scan capped at ${maxFiles} of ${named.length} DICOMDIR references.`)
  if (missingFiles.length > 0) warnings.push(`${missingFiles.length} file(s) named by the DICOMDIR are missing.`)

  const feed = openScanFeed(folder, options, records.length)
  for (const record of records) feed.put(record)
  await feed.flush('bootstrap')
  void readListed(records, path.resolve(folder), feed, options)
  const refusals = missingFiles.slice(0, MAX_REFUSALS).map((filePath) => ({ filePath, reason: 'unreadable' as const }))
  const refusedFiles = missingFiles.length
  return { ...feed.counts(), totalFiles: records.length, rejectedFiles: 0, refusedFiles, refusals, fileLimit, warnings }
}
