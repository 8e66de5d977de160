/** Answers pages that open folders and files. */
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { listedObject } from '#shared/images/listed-object.ts'
import { MAX_MULTI_SCAN_FOLDERS, MAX_SCAN_FILES } from '#shared/settings/limits.ts'
import { getSeriesFrameCount } from '#shared/studies/series-queries.ts'
import { isViewableSeries } from '#shared/studies/series-rows.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { assertPathGranted } from '../access/path-grants.ts'
import { allowListedFiles, setAllowedReadRoots, setAllowlistForOpenSource } from '../access/read-allowlist.ts'
import { askingPage, handle } from '../core/requests.ts'
import { resetOpenReadStats } from '../files/open-read-stats.ts'
import { clearFileReadCache } from '../files/read-cache.ts'
import { readWholeFile } from '../files/whole-file-read.ts'
import { startParseWorkers } from '../headers/parse-pool.ts'
import { readIncompleteFiles } from './incomplete-files.ts'
import { scanFile } from './scan-file.ts'
import { scanFolder, scanFolders } from './scan-folder.ts'
import type { ScanOptions } from './scan-options.ts'
import { cancelActiveScan, noteScanAsked, startScanSession } from './window-scan.ts'

let leaveOpenSource = () => {}

/** Called whenever a window begins to open something else. */
export function onSourceLeft(leave: () => void): void {
  leaveOpenSource = leave
}

export function registerScanRequests() {
  return handle({
    'dicom:scanFolder': async (folder) => {
      const asked = noteScanAsked()
      await assertPathGranted(folder)
      const options = startScan(asked)
      setAllowedReadRoots([folder])
      return scanFolder(folder, options)
    },

    'dicom:scanFolders': async (given) => {
      const folders = Array.isArray(given) ? [...new Set(given)] : []
      if (folders.length === 0 || folders.length > MAX_MULTI_SCAN_FOLDERS) throw new Error('PATH_NOT_GRANTED')
      const asked = noteScanAsked()
      await Promise.all(folders.map(assertPathGranted))
      const options = startScan(asked)
      setAllowedReadRoots(folders)
      return scanFolders(folders, options)
    },

    'dicom:scanFile': async (file) => {
      const asked = noteScanAsked()
      await assertPathGranted(file)
      const options = startScan(asked)
      setAllowlistForOpenSource(file, 'file')
      return scanFile(file, options)
    },

    'dicom:cancelScan': cancelActiveScan,
    'dicom:readIncompleteFiles': readIncompleteFiles,
  })
}

/** Call when the path has been checked. Closes what the window had open, and sends what the new scan finds to the page that asked. */
export function startScan(asked: number): ScanOptions {
  const signal = startScanSession(asked)
  startParseWorkers()
  clearFileReadCache()
  leaveOpenSource()
  resetOpenReadStats()
  const page = askingPage()
  let isFirstFileRead = false
  return {
    signal,
    maxFiles: Math.max(0, Math.floor(Number(process.env.ORVELLE_MAX_SCAN_FILES))) || MAX_SCAN_FILES,
    onProgress: (progress) => page.send('dicom:scanProgress', progress),
    onPartial(partial) {
      allowListedFiles(partial.instances.map(({ filePath }) => filePath))
      page.send('dicom:scanPartial', partial)
      // The page will ask for this file as soon as it has the list, so reading begins now.
      const first = isFirstFileRead ? undefined : firstImage(partial.instances)
      if (!first) return
      isFirstFileRead = true
      readWholeFile(first.filePath, listedObject(first)).catch(() => undefined)
    },
    onPrefetch: (rows) => page.send('dicom:cdFillProgress', rows),
  }
}

/** The image that the page will show first: it begins with the largest series. */
function firstImage(records: readonly InstanceRecord[]): InstanceRecord | undefined {
  const studies = buildDicomIndex(records).patients.flatMap((patient) => patient.studies)
  const images = studies.flatMap((study) => study.series).filter(isViewableSeries)
  return images.toSorted((a, b) => getSeriesFrameCount(b) - getSeriesFrameCount(a))[0]?.instances[0]
}
