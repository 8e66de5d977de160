/** Every way of opening a source by its path. Callers start them without waiting. */
import { LIBRARY_RECENT_MAX } from '#shared/settings/limits.ts'
import type { LostFiles, SourceType, ZipExtractionResult } from '#shared/studies/library-records.ts'
import { isNonImageKind } from '#shared/images/instance-predicates.ts'
import { SINGLE_FILE_SERIES_FALLBACK, VIA_DICOMDIR, type CdOpenResult, type ScanResult } from '#shared/studies/scan-records.ts'
import type { OpenedSource } from '#shared/windows/window-records.ts'
import { debugLog } from '../../ui/index.ts'
import { loosePathKey } from '../source/loose-path-key.ts'
import { scanSessionApi } from '../source/scan-session.ts'
import { showNotice, showStrip } from '../source/window-messages.ts'
import { noteWish, openSource } from './change-source.ts'
import { recordOpened, updateHistory } from './library-entries.ts'
import { Refusal, ZIP_REFUSED } from './refusals.ts'

export type DroppedSource = OpenedSource & { readonly kind: 'folder' | 'zip' | 'file' }

export function scanOfDisc(answer: CdOpenResult): ScanResult | undefined {
  if (answer.ok) return answer.scan
  if (answer.code === 'CANCELED') throw new Error('SCAN_CANCELLED')
  throw new Refusal(answer.code)
}

async function extractZip(zipPath: string): Promise<Extract<ZipExtractionResult, { ok: true }>> {
  const answer = await vexa.library.extractZipForOpen(zipPath)
  if (answer.ok) return answer
  throw new Refusal(ZIP_REFUSED[answer.code], 'zip_failed', zipPath)
}

/** Says which files of the archives could not be unpacked, since the user may take the others for all. */
export function explainLost(archives: readonly { readonly lost?: LostFiles }[]): void {
  const lost = archives.flatMap((archive) => archive.lost ?? [])
  const names = lost.flatMap((files) => files.names)
  const count = lost.reduce((sum, files) => sum + files.count, 0)
  if (count > 0) showStrip((t) => t('scan.zipIncomplete', { count, names: names.join(', ') + (count > names.length ? ' …' : '') }))
}

/** Asks the host whether the path is on a disc. If so, the whole disc is opened, and the host reserves it for this window. */
async function probeDisc(path: string): Promise<CdOpenResult> {
  return vexa.prepareDroppedCdMount(path).catch(() => ({ ok: false, code: 'NO_DISC' }) as const)
}

/** Opens the whole disc if the path is on one. Answers whether nothing is left to open. */
async function openDiscOf(path: string, isOver: () => boolean): Promise<boolean> {
  const disc = await probeDisc(path)
  if (isOver()) return true
  if (disc.ok) await openCdMount(disc.mountPath ?? path)
  else if (disc.code === 'CD_IN_USE') throw new Refusal(disc.code)
  return disc.ok
}

export async function openFolderPath(path: string): Promise<void> {
  const scan = await openSource('folder', path, async (isOver) => ((await openDiscOf(path, isOver)) ? undefined : vexa.scanFolder(path)))
  if (scan) await recordOpened('folder', path)
}

export async function openCdMount(mountPath: string, isOneOfSeveral = false): Promise<void> {
  const startedAt = performance.now()
  const ms = () => Math.round(performance.now() - startedAt)
  debugLog('cd-load', 'openCd start', mountPath)
  const scan = await openSource('cd', mountPath, async () => {
    // Only now, since the user may have kept the study before, and its messages go with it.
    if (isOneOfSeveral) showNotice((t) => t('scan.dropDiscOnly'))
    const answer = await vexa.scanCdMount(mountPath)
    debugLog('cd-load', 'scanCdMount returned', { ok: answer.ok, ms: ms(), ...(answer.ok && { dicomFiles: answer.scan?.dicomFiles }) })
    return scanOfDisc(answer)
  })
  if (!scan) return
  await recordOpened('cd', mountPath)
  debugLog('cd-load', 'finishScanSuccess', { ms: ms() })
}

const isDicomdir = (filePath: string) => /[\\/]dicomdir$/i.test(filePath)

export async function openDicomFilePath(filePath: string): Promise<void> {
  const scan = await openSource('file', filePath, async (isOver) => {
    // Many open a disc by the file that lists it. Read as a folder, several files at a time, it would take far longer.
    const isOpened = isDicomdir(filePath) && (await openDiscOf(filePath, isOver))
    return isOpened ? undefined : vexa.scanFile(filePath)
  })
  if (!scan) return
  explainFile(filePath, scan)
  await recordOpened('file', filePath)
}

/**
 * Says why the user, who has opened one file, sees nothing or also other files of its series. Of a file that is no DICOM the study
 * list says so.
 */
function explainFile(filePath: string, scan: ScanResult): void {
  const instances = [...scanSessionApi.instances()]
  const opened = instances.find((instance) => loosePathKey(instance.filePath) === loosePathKey(filePath))
  const refusal = scan.refusals?.[0]?.reason
  // People send it alone. What is found then are other images, as in a folder of downloads.
  if (isDicomdir(filePath) && !scan.warnings.some((warning) => warning.includes(VIA_DICOMDIR))) showNotice((t) => t('scan.dicomdirAlone'))
  else if (refusal === 'tooLarge') showNotice((t) => t('viewer:viewport.fileTooLarge'))
  else if (refusal && refusal !== 'notDicom') showNotice((t) => `${filePath.split(/[\\/]/).at(-1)} ${t(`studyBrowser.refusal.${refusal}`)}.`)
  else if (scan.dicomFiles > 0 && scan.displayableFiles === 0 && !isNonImageKind(opened?.kind)) {
    const modality = instances[0]?.modality ?? '—'
    showNotice((t) => t('scan.fileNotViewable', { modality }))
  } else if (scan.warnings.includes(SINGLE_FILE_SERIES_FALLBACK)) showStrip((t) => t('scan.fileSeriesFallback'))
}

export async function openZipPath(zipPath: string): Promise<void> {
  const scan = await openSource('zip', zipPath, async (isOver) => {
    const archive = await extractZip(zipPath)
    if (isOver()) return undefined
    explainLost([archive])
    return vexa.scanFolder(archive.scanRoot)
  })
  if (scan) await recordOpened('zip', zipPath)
}

const MOST_FILES_IN_HISTORY = 5

/** Opens several folders, archives and files in one study list. If a disc is among them, only the disc is opened. */
export async function openMultipleSources(items: readonly DroppedSource[]): Promise<void> {
  const isOvertaken = noteWish()
  for (const { kind, path } of items) {
    const disc = kind === 'folder' ? await probeDisc(path) : undefined
    if (isOvertaken()) return
    if (disc?.ok) return openCdMount(disc.mountPath ?? path, true)
  }
  const [first, ...others] = items
  if (!first) return
  const scan = await openSource(first.kind, first.path, async (isOver) => {
    const sources: { readonly scanRoot: string; readonly lost?: LostFiles }[] = []
    const total = items.filter(({ kind }) => kind === 'zip').length
    let done = 0
    for (const { kind, path } of items) {
      if (kind === 'zip' && total > 1) scanSessionApi.noteUnpacking({ done: done++, total })
      sources.push(kind === 'zip' ? await extractZip(path) : { scanRoot: path })
      if (isOver()) return undefined
    }
    scanSessionApi.noteUnpacking(null)
    explainLost(sources)
    return vexa.scanFolders(sources.map(({ scanRoot }) => scanRoot))
  }, others)
  if (!scan) return
  // Whoever drops all that a folder holds also drops files that are no images. They do not belong in the history, nor does each of
  // many images, which would open alone and push all else out.
  const listed = new Set(Array.from(scanSessionApi.instances(), ({ filePath }) => filePath))
  const areFew = items.filter(({ kind }) => kind === 'file').length <= MOST_FILES_IN_HISTORY
  const opened = items.filter(({ kind, path }) => kind !== 'file' || (areFew && listed.has(path))).slice(-LIBRARY_RECENT_MAX)
  // Not awaited, because so many sources take the history a while, and they are open already.
  void updateHistory(async () => {
    for (const { kind, path } of opened) await vexa.library.record({ sourceType: kind, sourcePath: path })
  })
}

const OPEN: Readonly<Record<SourceType, (path: string) => Promise<void>>> = {
  folder: openFolderPath,
  file: openDicomFilePath,
  zip: openZipPath,
  cd: openCdMount,
}

export async function openSources(sources: readonly OpenedSource[]): Promise<void> {
  const [first] = sources
  if (sources.length > 1) await openMultipleSources(sources as readonly DroppedSource[])
  else if (first) await OPEN[first.kind](first.path)
}
