import { stat } from 'node:fs/promises'
import path from 'node:path'
import { isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import { SINGLE_FILE_SERIES_FALLBACK, type ScanResult } from '#shared/studies/scan-records.ts'
import { untilAborted } from '#shared/until-aborted.ts'
import type { HeaderParseResult } from '../../workers/header-parse/parse-file.ts'
import { systemPath } from '../../workers/header-parse/raw-names.ts'
import { walkFiles } from '../files/walk-files.ts'
import { parseHeaders } from '../headers/parse-pool.ts'
import { readHeaders, type HeaderFile } from '../headers/read-headers.ts'
import { openScanFeed } from './scan-feed.ts'
import { scanFolder } from './scan-folder.ts'
import type { ScanOptions } from './scan-options.ts'

const isFile = (file: string) => stat(systemPath(file)).then((status) => status.isFile(), () => false)

/** Opens one chosen file. A DICOMDIR is opened as the disc that it lists. */
export async function scanFile(filePath: string, options: ScanOptions): Promise<ScanResult> {
  // Who has chosen a folder of that name has not chosen what lies beside it, also once the folder is gone.
  if (path.basename(filePath).toUpperCase() === 'DICOMDIR' && (await isFile(filePath))) return scanFolder(path.dirname(filePath), options)
  return untilAborted(options.signal, scanOneFile(filePath, options))
}

async function scanOneFile(filePath: string, options: ScanOptions): Promise<ScanResult> {
  const { signal } = options
  const folder = path.dirname(filePath)
  const feed = openScanFeed(folder, options)
  const [{ instance, refusal }] = (await parseHeaders([filePath], signal)) as [HeaderParseResult]
  feed.countFile()
  if (!instance) {
    const refusals = refusal === 'directory' ? [] : [{ filePath, reason: refusal }]
    return { ...feed.counts(), rejectedFiles: 1, refusedFiles: refusals.length, refusals, warnings: [] }
  }
  feed.put(instance)
  const warnings: string[] = []
  // When the chosen image has no pixels, other files of its series may have some.
  if (instance.kind === undefined && !isDisplayableInstance(instance)) {
    await readHeaders(filesBelow(folder), signal, (_, { instance: other }) => {
      if (!other || other.seriesInstanceUID !== instance.seriesInstanceUID || feed.get(other.filePath)) return
      feed.put(other)
      feed.countFile()
    })
    if (feed.counts().displayableFiles > 0) warnings.push(SINGLE_FILE_SERIES_FALLBACK)
  }
  await feed.flush('complete')
  return { ...feed.counts(), rejectedFiles: 0, warnings }
}

async function* filesBelow(folder: string): AsyncGenerator<HeaderFile[], void> {
  for await (const batch of walkFiles(folder, () => {})) yield batch.map((filePath) => ({ filePath }))
}
