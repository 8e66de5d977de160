/** Runs the exports of the window, one at a time, and holds what the user is told about them. */
import { createStore } from 'zustand/vanilla'
import type { DiagnosticReasonCode } from '#shared/errors/diagnostic-reasons.ts'
import { getSeriesFrameCount } from '#shared/studies/series-queries.ts'
import { resolveEffectiveExportSettings, type ExportSettings } from '#shared/windows/export-settings.ts'
import { reportUsage } from '../../analytics/index.ts'
import { noteIssue } from '../../imaging/index.ts'
import { holdWork } from '../../leaving/index.ts'
import { activeCell, grid, scanSession, seriesTitle, showNotice, visibleCells, type LocalText } from '../../session/index.ts'
import { isSamePicture, provideCopying, shownSlots, type Cell, type Picture } from '../../viewer/index.ts'
import { i18n, type Copied } from '../../ui/index.ts'
import { paramsFor, planeOf, READY_LIMIT_MS, settledActiveCell } from '../job/export-cells.ts'
import { ExportFailure, failureFromHost, type FailureReason } from '../job/export-failure.ts'
import type { ExportJob, ExportProgress, SavedReply } from '../job/export-job.ts'
import { whyNoPicture } from '../job/exportable.ts'
import { saveLayout } from '../layout/save-layout.ts'
import { copyPicture, QUICK_SETTINGS } from '../picture/copy-picture.ts'
import { remarkOnPicture } from './remark-on-picture.ts'
import { saveActiveCell } from './save-cell.ts'

type Exports = {
  /** True while the dialog with the export settings is open. */
  readonly isAsking: boolean
  /** How far the running export has come. Null before it first reports. */
  readonly progress: ExportProgress | null
  readonly failure: LocalText | null
  /** The last copy to the clipboard, for as long as the message about it is shown. */
  readonly copied: Copied | null
}

const AT_REST: Exports = { isAsking: false, progress: null, failure: null, copied: null }

export const exports = createStore(() => AT_REST)

/** A film would play on behind the dialog, and another image would be saved than the one that the user wants. */
export function askForExport(): void {
  for (const cell of grid.getState().cells) cell?.cine.stop()
  exports.setState({ isAsking: true })
}

let running: AbortController | undefined

export function cancelExport(): void {
  running?.abort()
  // It takes a moment to end, and nobody need be asked about it meanwhile.
  holdWork({ exports: 0 })
}

/** Told with the next report on the series that is being looked at. */
const countIssue = (reason: DiagnosticReasonCode, cell = activeCell(grid.getState())) => noteIssue(reason, cell ? { seriesUID: cell.seriesUID } : {})

type Outcome = { readonly result: 'ok' | 'cancel' } | { readonly result: 'error'; readonly failure: ExportFailure }

async function outcomeOf(saving: Promise<SavedReply>, signal: AbortSignal): Promise<Outcome> {
  try {
    const reply = await saving
    if (reply.ok) return { result: 'ok' }
    return 'canceled' in reply ? { result: 'cancel' } : { result: 'error', failure: failureFromHost(reply.error) }
  } catch (error) {
    if (signal.aborted) return { result: 'cancel' }
    const failure = error instanceof ExportFailure ? error : failureFromHost(error instanceof Error ? error.message : '')
    if (failure !== error) console.error('The export failed:', error)
    if (failure.issue) countIssue(failure.issue)
    return { result: 'error', failure }
  }
}

/** Runs an export, unless another one is running. */
async function run(asked: ExportSettings, save: (job: ExportJob) => Promise<SavedReply>): Promise<Outcome | undefined> {
  if (running) return undefined
  const { signal } = (running = new AbortController())
  grid.setState({ isExporting: true })
  holdWork({ exports: 1 })
  exports.setState({ progress: null, failure: null })
  const report = (progress: ExportProgress) => exports.setState({ progress })
  let remarked: LocalText | undefined
  const remark = (text: LocalText) => void (remarked = text)
  const outcome = await outcomeOf(save({ settings: resolveEffectiveExportSettings(asked), signal, report, remark }), signal)
  running = undefined
  grid.setState({ isExporting: false })
  holdWork({ exports: 0 })
  exports.setState({ progress: null, failure: outcome.result === 'error' ? outcome.failure.text : null })
  if (outcome.result === 'ok' && remarked) showNotice(remarked)
  return outcome
}

const save = (job: ExportJob) => (job.settings.kind === 'layoutSnapshot' ? saveLayout(job) : saveActiveCell(job))

/**
 * Starts the export that the user has chosen in the dialog. If there is no image to export yet, the dialog stays open
 * and keeps the choices.
 */
export async function startExport(settings: ExportSettings): Promise<void> {
  const isReady = settings.kind === 'layoutSnapshot' || (await settledActiveCell(AbortSignal.timeout(READY_LIMIT_MS))) !== undefined
  // The user may have closed the dialog meanwhile, or pressed the button twice.
  if (!exports.getState().isAsking) return
  const cell = activeCell(grid.getState())
  if (!isReady) {
    exports.setState({ failure: whyNoPicture(cell) })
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
  // A picture of the layout shows several series.
  const slices = kind !== 'layoutSnapshot' && cell && { sliceCount: getSeriesFrameCount(cell.listed.getState().series) }
  reportUsage({ type: 'exportResult', kind, format, result: outcome.result, errorCode, durationMs, ...slices })
}

/** Saves the image on screen, or the whole grid if it has several cells. */
export async function takeSnapshot(): Promise<void> {
  const { layoutPreset, cells } = grid.getState()
  const kind = layoutPreset === '1x1' ? 'current' : 'layoutSnapshot'
  const remark = remarkOnPicture(shownSlots(grid.getState()).flatMap((slot) => cells[slot] ?? []))
  await run({ ...QUICK_SETTINGS, kind }, (job) => {
    if (remark) job.remark((t) => `${t('copyImage.saved')} ${remark(t)}`)
    job.report({ current: 0, total: 1, label: (t) => t('exportProgress.takeSnapshot') })
    return save(job)
  })
}

async function copyCell(cell: Cell, wanted?: Picture): Promise<string | undefined> {
  const shown = await cell.settled(AbortSignal.timeout(READY_LIMIT_MS))
  if (!shown || (wanted && !isSamePicture(shown, wanted))) return undefined
  const remark = remarkOnPicture([cell])?.(i18n.getFixedT(null, ['common', 'viewer'])) ?? ''
  return (await copyPicture(paramsFor(cell, QUICK_SETTINGS))) ? remark : undefined
}

/** Says which of several cells was copied. It is the active one, while the user may have scrolled another just now, even of the same series. */
function whichCell(cell: Cell): string | undefined {
  if (visibleCells().length < 2) return undefined
  const t = i18n.getFixedT(null, 'viewer')
  const plane = planeOf(cell)
  const { sliceIndex, sliceTotal } = cell.image.getState()
  const slice = sliceTotal > 1 && t('overlays.slice', { index: sliceIndex, total: sliceTotal })
  return [seriesTitle(cell.listed.getState(), false, t), plane && t(`mpr.planes.${plane}`), slice].filter(Boolean).join(' · ')
}

async function copyImage(): Promise<void> {
  const active = activeCell(grid.getState())
  const remark = active && remarkOnPicture([active])
  // What is on screen is taken without a pause, since a film plays on and the user may scroll.
  const seen = active?.takeSeen((image, onCanvas) => copyPicture(paramsFor(active, QUICK_SETTINGS, image), onCanvas))
  const cell = seen ? active : await settledActiveCell(AbortSignal.timeout(READY_LIMIT_MS))
  const which = cell ? whichCell(cell) : undefined
  const isCopied = cell ? await (seen ?? copyPicture(paramsFor(cell, QUICK_SETTINGS))).catch(() => false) : false
  if (cell && !isCopied) countIssue('export_frame_failed', cell)
  if (isCopied && remark) showNotice((t) => `${[t('copyImage.modalTitleSuccess'), which].filter(Boolean).join(': ')}. ${remark(t)}`)
  else exports.setState({ copied: { isCopied, which } })
}

/**
 * Ends the running export and closes its dialogs when another source is opened or the current one is closed. Answers a
 * function that stops this.
 */
export function followExports(): () => void {
  provideCopying({ copyImage, copyPicture: copyCell })
  return scanSession.subscribe((now, before) => {
    if (now.epoch === before.epoch) return
    cancelExport()
    exports.setState({ isAsking: false, failure: null, copied: null })
  })
}
