/** Every way of opening a source, and of leaving it. Callers start them without waiting. */
import type { LibraryEntry, ListedLibraryEntry, LostFiles, SourceType, ZipExtractionResult } from '#shared/studies/library-records.ts'
import { isNonImageKind } from '#shared/images/instance-predicates.ts'
import { SINGLE_FILE_SERIES_FALLBACK, type CdOpenCode, type CdOpenResult, type ScanResult } from '#shared/studies/scan-records.ts'
import type { OpenedSource } from '#shared/windows/window-records.ts'
import { createStore } from 'zustand/vanilla'
import { reportUsage } from '../../analytics/index.ts'
import { clearOpenIssueCounts, releaseImageIdsForSeriesExcept, resetTrackedImageIds } from '../../imaging/index.ts'
import { forgetAllDrawings, forgetCalibrations } from '../../tools/index.ts'
import { debugLog } from '../../ui/index.ts'
import { leaveAdvancedWindow } from '../cells/launch-advanced-window.ts'
import { libraryEntries, refreshLibrary } from './library-entries.ts'
import { pathKey } from '../source/loose-path-key.ts'
import { scanSession, scanSessionApi } from '../source/scan-session.ts'
import { clearSeriesLoadProgress } from '../source/series-load-progress.ts'
import { allCells, emptyGrid } from '../cells/grid.ts'
import { isVolumeLeaveDirty, runWithVolumeLeaveGate } from '../cells/volume-leave-gate.ts'
import { clearMessages, showError, showNotice, showStrip, type LocalText } from '../source/window-messages.ts'

export type DroppedSource = { readonly kind: 'folder' | 'zip'; readonly path: string }

/** An answer of the host that ends an open, in words for the user. */
class Refusal {
  readonly message: LocalText
  /** Of a disc that cannot be used. */
  readonly disc?: CdOpenCode
  constructor(reason: LocalText | CdOpenCode) {
    this.message = typeof reason === 'string' ? cdMessage(reason) : reason
    if (typeof reason === 'string') this.disc = reason
  }
}

const cdMessage = (code: CdOpenCode): LocalText => (t) => t(`cd.errors.${code}`)
const libraryMessage = (reason: 'pathMissing' | 'cdMissing' | 'zipExtractFailed' | 'generic'): LocalText => (t) => t(`library.errors.${reason}`)

const SCAN_FAILED: Readonly<Record<SourceType, LocalText>> = {
  folder: (t) => t('scan.folderError'),
  file: (t) => t('scan.fileError'),
  zip: (t) => t('scan.zipError'),
  cd: (t) => t('scan.discError'),
}

const ZIP_REFUSED: Readonly<Record<Extract<ZipExtractionResult, { ok: false }>['code'], LocalText>> = {
  zipTooLarge: (t) => t('scan.zipTooLarge'),
  zipNoRoom: (t) => t('scan.zipNoRoom'),
  zipExtractFailed: SCAN_FAILED.zip,
}

/** How the host refuses a scan that was cancelled. */
const isScanCancelled = (error: unknown): boolean => String(error).includes('SCAN_CANCELLED')

function clearStudy(): void {
  clearMessages()
  clearOpenIssueCounts()
  clearSeriesLoadProgress()
  emptyGrid()
  forgetAllDrawings()
  forgetCalibrations()
  resetTrackedImageIds()
  releaseImageIdsForSeriesExcept([])
}

/** Leaves the open source. */
export const goHome = (): void => runWithVolumeLeaveGate(allCells(), leaveSource)

function leaveSource(): void {
  scanSessionApi.reset()
  leaveAdvancedWindow()
  clearStudy()
}

/** Grows whenever all that the program keeps of patients has been deleted, here or in another window. */
export const localDataCleared = createStore(() => 0)

/** The user knew that it goes, and there is nothing left to ask about. */
export function noteLocalDataCleared(): void {
  localDataCleared.setState((count) => count + 1, true)
  leaveSource()
}

const mayLeaveSource = () => new Promise<boolean>((resolve) => runWithVolumeLeaveGate(allCells(), () => resolve(true), () => resolve(false)))

/** Ends a scan or the reading of headers behind it. What is listed by then stays. */
export function cancelOpen(): void {
  const { index, scanStatus, scanSource, openedPath } = scanSession.getState()
  if (!index || index.patients.length === 0) return goHome()
  scanSessionApi.stop()
  // Once the scan is over, it stands in the history already.
  if (scanStatus === 'scanning' && scanSource && openedPath) void recordOpened(scanSource, openedPath)
}

/**
 * One open, from the moment at which the study before it goes. `prepare` answers the scan; `isOver` tells it between
 * two requests that the user has meanwhile opened something else or cancelled, and then nothing more happens.
 */
async function openSource(
  source: SourceType,
  path: string,
  prepare: (isOver: () => boolean) => Promise<ScanResult | undefined>,
  others?: readonly DroppedSource[],
): Promise<ScanResult | undefined> {
  if (isVolumeLeaveDirty(allCells()) && !(await mayLeaveSource())) return undefined
  const isFirst = scanSession.getState().epoch === 0
  const epoch = scanSessionApi.begin(source, path, others)
  const isOver = () => {
    const state = scanSession.getState()
    return state.epoch !== epoch || state.scanStatus !== 'scanning'
  }
  try {
    // If something of the study before were to stay, the new one must not open beside it.
    clearStudy()
    // One that has outlived the page before this one goes on with the same study.
    if (!isFirst) leaveAdvancedWindow()
    const scan = await prepare(isOver)
    if (isOver()) return undefined
    if (!scan) throw new Error('The host answered without a scan')
    scanSessionApi.complete(scan)
    return scan
  } catch (error) {
    if (isOver()) return undefined
    if (isScanCancelled(error)) {
      cancelOpen()
      return undefined
    }
    if (!(error instanceof Refusal)) console.error('The source could not be opened:', error)
    const { message, disc } = error instanceof Refusal ? error : new Refusal(SCAN_FAILED[source])
    reportUsage({ type: 'openFailed', reason: disc ? 'unavailable' : 'failed', ...(disc && { disc }), ...(source === 'file' && { path }) })
    scanSessionApi.fail()
    showError(message)
    return undefined
  }
}

/** The history is a convenience: what was opened stays open when it cannot be written. */
async function updateHistory(change: () => Promise<unknown>): Promise<void> {
  try {
    await change()
    await refreshLibrary()
  } catch (error) {
    console.warn('The history was not brought up to date:', error)
  }
}

const recordOpened = (sourceType: SourceType, sourcePath: string) => updateHistory(() => vexa.library.record({ sourceType, sourcePath }))

async function scanDisc(mountPath: string): Promise<ScanResult | undefined> {
  const answer = await vexa.scanCdMount(mountPath)
  if (answer.ok) return answer.scan
  if (answer.code === 'CANCELED') throw new Error('SCAN_CANCELLED')
  throw new Refusal(answer.code)
}

async function extractZip(zipPath: string): Promise<Extract<ZipExtractionResult, { ok: true }>> {
  const answer = await vexa.library.extractZipForOpen(zipPath)
  if (answer.ok) return answer
  throw new Refusal(ZIP_REFUSED[answer.code])
}

/** The user sees the rest of the archives and may take it for all. */
function explainLost(archives: readonly { readonly lost?: LostFiles }[]): void {
  const lost = archives.flatMap((archive) => archive.lost ?? [])
  const names = lost.flatMap((files) => files.names)
  const count = lost.reduce((sum, files) => sum + files.count, 0)
  if (count > 0) showStrip((t) => t('scan.zipIncomplete', { count, names: names.join(', ') + (count > names.length ? ' …' : '') }))
}

/** A path on a disc opens the disc, which the host must claim for this window. */
async function probeDisc(path: string): Promise<CdOpenResult> {
  return vexa.prepareDroppedCdMount(path).catch(() => ({ ok: false, code: 'NO_DISC' }) as const)
}

export async function openFolderPath(path: string): Promise<void> {
  const scan = await openSource('folder', path, async (isOver) => {
    const disc = await probeDisc(path)
    if (isOver()) return undefined
    if (disc.ok) {
      await openCdMount(disc.mountPath ?? path)
      return undefined
    }
    if (disc.code === 'CD_IN_USE') throw new Refusal(disc.code)
    return vexa.scanFolder(path)
  })
  if (scan) await recordOpened('folder', path)
}

export async function openCdMount(mountPath: string): Promise<void> {
  const startedAt = performance.now()
  debugLog('cd-load', 'opening', mountPath)
  const scan = await openSource('cd', mountPath, () => scanDisc(mountPath))
  debugLog('cd-load', scan ? 'listed' : 'not opened', { ms: Math.round(performance.now() - startedAt), dicomFiles: scan?.dicomFiles })
  if (scan) await recordOpened('cd', mountPath)
}

export async function openDicomFilePath(filePath: string): Promise<void> {
  const scan = await openSource('file', filePath, () => vexa.scanFile(filePath))
  if (!scan) return
  explainFile(filePath, scan)
  await recordOpened('file', filePath)
}

/** The user asked for one file and may see others, or nothing. */
function explainFile(filePath: string, scan: ScanResult): void {
  const instances = [...scanSessionApi.instances()]
  const opened = instances.find((instance) => pathKey(instance.filePath) === pathKey(filePath))
  const refusal = scan.refusals?.[0]?.reason
  if (refusal === 'tooLarge') showNotice((t) => t('viewer:viewport.fileTooLarge'))
  else if (refusal && refusal !== 'notDicom') showNotice((t) => `${filePath.split(/[\\/]/).at(-1)} ${t(`studyBrowser.refusal.${refusal}`)}.`)
  else if (scan.dicomFiles === 0) showNotice(SCAN_FAILED.file)
  else if (scan.displayableFiles === 0 && !isNonImageKind(opened?.kind)) {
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

/** Several folders and archives become one study list; a disc among them can only be opened alone. */
export async function openMultipleSources(items: readonly DroppedSource[]): Promise<void> {
  for (const { kind, path } of items) {
    const disc = kind === 'folder' ? await probeDisc(path) : undefined
    if (!disc?.ok) continue
    const opening = openCdMount(disc.mountPath ?? path)
    showNotice((t) => t('scan.dropDiscOnly'))
    return opening
  }
  const [first, ...others] = items
  if (!first) return
  const scan = await openSource(first.kind, first.path, async (isOver) => {
    const sources: { readonly scanRoot: string; readonly lost?: LostFiles }[] = []
    for (const { kind, path } of items) {
      sources.push(kind === 'zip' ? await extractZip(path) : { scanRoot: path })
      if (isOver()) return undefined
    }
    explainLost(sources)
    return vexa.scanFolders(sources.map(({ scanRoot }) => scanRoot))
  }, others)
  if (!scan) return
  await updateHistory(async () => {
    // The first one ends up as the newest.
    for (const { kind, path } of items.toReversed()) await vexa.library.record({ sourceType: kind, sourcePath: path })
  })
}

const OPEN: Readonly<Record<SourceType, (path: string) => Promise<void>>> = {
  folder: openFolderPath,
  file: openDicomFilePath,
  zip: openZipPath,
  cd: openCdMount,
}

/** Takes what a scan session has named as opened. */
export async function openAgain(sources: readonly OpenedSource[]): Promise<void> {
  const [first] = sources
  if (sources.length > 1) await openMultipleSources(sources as readonly DroppedSource[])
  else if (first) await OPEN[first.kind](first.path)
}

/** An answer takes longer while a drive or a share of any entry is slow. */
const LOOK_AGAIN_MS = 300

/** It may have gone since the history was last listed, or its disc or stick have been put in. */
async function lookAgain(listed: ListedLibraryEntry): Promise<ListedLibraryEntry> {
  const refreshed = refreshLibrary()
  await (listed.available ? Promise.race([refreshed, new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS))]) : refreshed)
  return libraryEntries.getState().entries?.find(({ id }) => id === listed.id) ?? listed
}

/** `onFound` is called once its source turned out to be still there. */
export async function openFromLibrary(listed: ListedLibraryEntry, onFound: () => void): Promise<void> {
  reportUsage({ type: 'openAsked', launch: 'library' })
  const { epoch } = scanSession.getState()
  const { available, reason = 'generic' } = await lookAgain(listed)
  // The user has opened something else meanwhile.
  if (scanSession.getState().epoch !== epoch) return
  if (!available) return showNotice(libraryMessage(reason))
  const { id, sourceType, sourcePath } = listed
  const scan = await openSource(sourceType, sourcePath, async (isOver) => {
    const answer = await vexa.library.resolveScanRoot(id)
    if (isOver()) return undefined
    if (!answer.ok) throw new Refusal(answer.code === 'zipNoRoom' ? ZIP_REFUSED.zipNoRoom : libraryMessage(answer.code))
    onFound()
    explainLost([answer])
    return scanEntry(answer.entry, answer.scanRoot)
  })
  await updateHistory(async () => scan && vexa.library.touch(id))
}

async function scanEntry({ sourceType, sourcePath }: LibraryEntry, scanRoot: string): Promise<ScanResult | undefined> {
  if (sourceType === 'file') return vexa.scanFile(sourcePath)
  return sourceType === 'cd' ? scanDisc(scanRoot) : vexa.scanFolder(scanRoot)
}

let isPicking = false

/** The system's dialogs take a moment to appear. Whoever presses again meanwhile wants no second one. */
async function pick<T>(ask: () => Promise<T>): Promise<T | undefined> {
  if (isPicking) return undefined
  isPicking = true
  reportUsage({ type: 'openAsked', launch: 'menu' })
  try {
    return await ask()
  } finally {
    isPicking = false
  }
}

export async function pickFolder(): Promise<void> {
  const picked = await pick(() => vexa.openFolder())
  if (picked && 'folderPath' in picked) await openFolderPath(picked.folderPath)
}

export async function pickDicomFile(): Promise<void> {
  const picked = await pick(() => vexa.openDicomFile())
  if (picked && 'filePath' in picked) await openDicomFilePath(picked.filePath)
}

export async function pickZip(): Promise<void> {
  const picked = await pick(() => vexa.openZip())
  if (picked && 'zipPath' in picked) await openZipPath(picked.zipPath)
}

export async function pickCd(): Promise<void> {
  const picked = await pick(() => vexa.pickCdMount())
  if (picked?.ok) await openCdMount(picked.mountPath ?? '')
  else if (picked && picked.code !== 'CANCELED') showError(cdMessage(picked.code))
}
