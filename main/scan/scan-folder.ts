/** Finds every DICOM file below the chosen folders. */
import path from 'node:path'
import { MAX_SCAN_FILES } from '#shared/settings/limits.ts'
import { VIA_DICOMDIR, type ScanResult } from '#shared/studies/scan-records.ts'
import { untilAborted } from '#shared/until-aborted.ts'
import { isUnderRoot } from '../access/path-key.ts'
import { reportMainIssue } from '../core/issue-reporter.ts'
import type { FolderListings } from '../files/walk-files.ts'
import { readDicomdir } from '../headers/dicomdir.ts'
import { findDicomdir } from '../headers/find-dicomdir.ts'
import { readHeaders } from '../headers/read-headers.ts'
import { readHeadersOfDicomdir } from './enrichment.ts'
import { followCopy } from './follow-copy.ts'
import { readImagesAhead } from './folder-prefetch.ts'
import { keepIncompleteFiles } from './incomplete-files.ts'
import { listFiles } from './list-files.ts'
import { watchSources } from './watched-source.ts'
import { openScanFeed } from './scan-feed.ts'
import type { ScanOptions } from './scan-options.ts'

/** With a DICOMDIR the scan lists the files that it names at once, and reads them afterwards. Otherwise it reads the files first. */
export function scanFolder(folder: string, options: ScanOptions): Promise<ScanResult> {
  const listings: FolderListings = new Map()
  const scan = async () => (await listDicomdir(folder, options, readHeadersOfDicomdir, listings)) ?? walkFolders([folder], options, listings)
  return untilAborted(options.signal, scan())
}

/** Scans several folders and files as one, without regard to any DICOMDIR in them. */
export function scanFolders(folders: readonly string[], options: ScanOptions): Promise<ScanResult> {
  return untilAborted(options.signal, walkFolders(folders, options))
}

async function walkFolders(folders: readonly string[], options: ScanOptions, listings?: FolderListings): Promise<ScanResult> {
  const { signal, maxFiles = MAX_SCAN_FILES } = options
  const tops = withoutNested(folders).map((folder) => path.resolve(folder))
  const feed = openScanFeed(folders[0] ?? '', options, await watchSources(tops))
  const { omissions } = feed
  let rejectedFiles = 0
  const seen = new Set<string>()
  const readNew = async (isLater: boolean) => {
    const known = { count: seen.size, has: (filePath: string) => seen.has(filePath) }
    await readHeaders(listFiles(tops, { maxFiles, known, listings }, omissions), signal, ({ filePath }, { instance, refusal }) => {
      // Only half of it may be copied. The next look finds it whole.
      if (isLater && (!instance || instance.isDamaged)) return
      seen.add(filePath)
      if (instance) feed.putHeader(instance)
      else {
        rejectedFiles++
        omissions.refuse(filePath, refusal)
      }
      feed.countFile()
    })
    if (!isLater || seen.size > known.count) await feed.flush('complete')
  }
  await readNew(false)
  keepIncompleteFiles(feed, signal)
  void followCopy(tops, () => seen, signal, () => readNew(true))
  // While it waits for this answer, the window does not listen to what is told of a source.
  void feed.look()
  void readImagesAhead(feed, options)
  return { ...feed.counts(), ...omissions.summary(feed.records()), rejectedFiles, warnings: omissions.warnings() }
}

/** What lies inside another folder is read with that one. */
function withoutNested(folders: readonly string[]): string[] {
  const outermost: string[] = []
  for (const folder of folders) {
    if (outermost.some((other) => isUnderRoot(folder, other))) continue
    outermost.splice(0, outermost.length, ...outermost.filter((other) => !isUnderRoot(other, folder)), folder)
  }
  return outermost
}

/**
 * Lists the files that the folder's DICOMDIR names, and starts to read them. Undefined when there is no DICOMDIR, or none of
 * its files exists.
 */
export async function listDicomdir(
  folder: string,
  options: ScanOptions,
  readListed = readHeadersOfDicomdir,
  listings?: FolderListings,
): Promise<ScanResult | undefined> {
  const { maxFiles = MAX_SCAN_FILES } = options
  const dicomdir = await findDicomdir(path.resolve(folder), listings)
  if (!dicomdir) return undefined
  const sources = await watchSources([folder])
  const { records: named, missingFiles } = await readDicomdir(dicomdir, path.resolve(folder)).catch(() => ({ records: [], missingFiles: [] }))
  if (named.length === 0) {
    reportMainIssue('dicomdir_read_failed')
    return undefined
  }
  const records = named.slice(0, maxFiles)
  const warnings = [`Indexed ${records.length} file(s) ${VIA_DICOMDIR} (${path.basename(dicomdir)}).`]
  const feed = openScanFeed(folder, options, sources, records.length)
  if (named.length > maxFiles) {
    warnings.push(`Scan capped at ${maxFiles} of ${named.length} DICOMDIR references.`)
    feed.omissions.stopAt(maxFiles)
  }
  for (const record of records) feed.put(record)
  await feed.flush('bootstrap')
  void readListed({ records, missingFiles }, path.resolve(folder), feed, options)
  return { ...feed.counts(), ...feed.omissions.summary([]), totalFiles: records.length, rejectedFiles: 0, warnings }
}
