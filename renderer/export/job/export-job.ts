import type { SaveExportReply } from '#bridge/channels.ts'
import type { ExportSettings } from '#shared/windows/export-settings.ts'
import type { LocalText } from '../../session/index.ts'

export type ExportProgress = { readonly current: number; readonly total: number; readonly label: LocalText }

/** One run of an export. */
export type ExportJob = {
  /** What the user has chosen, but without the labels if the export is anonymous. */
  readonly settings: ExportSettings
  readonly signal: AbortSignal
  readonly report: (progress: ExportProgress) => void
  /** What the user is told once the file is saved, if it lacks something. */
  readonly remark: (text: LocalText) => void
}

export type SavedReply = { readonly ok: true } | Exclude<SaveExportReply, { readonly ok: true }>
