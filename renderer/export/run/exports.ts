/** What the window exports at the moment, and how it came out. */
import { createStore } from 'zustand/vanilla'
import { resolveEffectiveExportSettings, type ExportSettings } from '#shared/windows/export-settings.ts'
import { reportUsage } from '../../analytics/index.ts'
import { noteIssue } from '../../imaging/index.ts'
import { grid, scanSession, type LocalText } from '../../session/index.ts'
import { provideCopying, type Cell } from '../../viewer/index.ts'
import { isReady, keepActiveCell, paramsFor, readyActiveCell } from '../job/export-cells.ts'
import { ExportFailure, failureFromHost, type FailureReason } from '../job/export-failure.ts'
import type { ExportJob, ExportProgress, SavedReply } from '../job/export-job.ts'
import { saveLayout } from '../layout/save-layout.ts'
import { copyPicture, QUICK_SETTINGS } from '../picture/copy-picture.ts'
import { saveActiveCell } from './save-cell.ts'

type Exports = {
  /** The dialog is open in which the user says what he wants. */
  readonly isAsking: boolean
  /** Of the one that runs, once it has begun. */
  readonly progress: ExportProgress | null
  readonly failure: LocalText | null
  /** How the last copy went, while the user is told. */
  readonly copied: { readonly isCopied: boolean } | null
}

const AT_REST: Exports = { isAsking: false, progress: null, failure: null, copied: null }

export const exports = createStore(() => AT_REST)

export const askForExport = (): void => exports.setState({ isAsking: true })

let running: AbortController | undefined

export const cancelExport = (): void => running?.abort()

type Outcome = { readonly result: 'ok' | 'cancel' } | { readonly result: 'error'; readonly failure: ExportFailure }

async function outcomeOf(saving: Promise<SavedReply>, signal: AbortSignal): Promise<Outcome> {
  try {
    const reply = await saving
    if (reply.ok) return { result: 'ok' }
    return 'canceled' in reply ? { result: 'cancel' } : { result: 'error', failure: failureFromHost(reply.error) }
  } catch (error) {
    if (signal.aborted) return { result: 'cancel' }
    const failure = error instanceof ExportFailure ? error : new ExportFailure('failed')
    if (failure !== error) console.error('The export failed:', error)
    if (failure.isFault) noteIssue('export_frame_failed')
    return { result: 'error', failure }
  }
}

/** One at a time. Whatever happens, the user finds his cell as it was. */
async function run(asked: ExportSettings, save: (job: ExportJob) => Promise<SavedReply>): Promise<Outcome | undefined> {
  if (running) return undefined
  const { signal } = (running = new AbortController())
  grid.setState({ isExporting: true })
  exports.setState({ progress: null, failure: null })
  const bringBack = keepActiveCell()
  const report = (progress: ExportProgress) => exports.setState({ progress })
  const outcome = await outcomeOf(save({ settings: resolveEffectiveExportSettings(asked), signal, report }), signal)
  await bringBack().catch((error: unknown) => console.error('The cell does not show its former slice:', error))
  running = undefined
  grid.setState({ isExporting: false })
  exports.setState({ progress: null, failure: outcome.result === 'error' ? outcome.failure.text : null })
  return outcome
}

const save = (job: ExportJob) => (job.settings.kind === 'layoutSnapshot' ? saveLayout(job) : saveActiveCell(job))

/** What the export dialog asks for. It stays open, with all that was chosen in it, until there is something to export. */
export async function startExport(settings: ExportSettings, sliceCount: number): Promise<void> {
  if (settings.kind !== 'layoutSnapshot' && !(await readyActiveCell())) {
    exports.setState({ failure: (t) => t('scan.viewerNotReady') })
    return
  }
  exports.setState({ isAsking: false })
  const startedAt = performance.now()
  const outcome = await run(settings, save)
  if (!outcome) return
  const { kind, imageFormat, videoFormat } = settings
  const errorCode: FailureReason | undefined = outcome.result === 'error' ? outcome.failure.reason : undefined
  const format = kind === 'seriesVideo' ? videoFormat : imageFormat
  const durationMs = performance.now() - startedAt
  reportUsage({ type: 'exportResult', kind, format, result: outcome.result, errorCode, durationMs, sliceCount })
}

/** The image on screen, or the whole grid when it has several cells. */
export async function takeSnapshot(): Promise<void> {
  const kind = grid.getState().layoutPreset === '1x1' ? 'current' : 'layoutSnapshot'
  await run({ ...QUICK_SETTINGS, kind }, (job) => {
    job.report({ current: 0, total: 1, label: (t) => t('exportProgress.takeSnapshot') })
    return save(job)
  })
}

const COPY_NOTICE_MS = 2600

/** The user hears for a moment how copying an image went. */
function noteCopied(isCopied: boolean): void {
  const copied = { isCopied }
  exports.setState({ copied })
  setTimeout(() => exports.getState().copied === copied && exports.setState({ copied: null }), COPY_NOTICE_MS)
}

const copyCell = async (cell: Cell): Promise<boolean> => isReady(cell) && copyPicture(paramsFor(cell, QUICK_SETTINGS))

async function copyActiveCell(): Promise<boolean> {
  const cell = await readyActiveCell()
  if (!cell) return false
  const isCopied = await copyCell(cell).catch(() => false)
  if (!isCopied) noteIssue('export_frame_failed')
  return isCopied
}

let isCopying = false

export async function copyImage(): Promise<void> {
  if (isCopying) return
  isCopying = true
  noteCopied(await copyActiveCell())
  isCopying = false
}

/** Another source opens, or none: nothing of an export is left. Answers the function that ends it. */
export function followExports(): () => void {
  provideCopying({ copyImage, copyPicture: copyCell })
  return scanSession.subscribe((now, before) => {
    if (now.epoch === before.epoch) return
    cancelExport()
    exports.setState({ isAsking: false, failure: null, copied: null })
  })
}
