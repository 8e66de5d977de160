import type { SaveExportReply } from '#bridge/channels.ts'
import type { ExportSettings } from '#shared/windows/export-settings.ts'
import type { LocalText } from '../../session/index.ts'

export type ExportProgress = { readonly current: number; readonly total: number; readonly label: LocalText }

/** From the question where to, until the file is there. */
export const SAVING: ExportProgress = { current: 0, total: 0, label: (t) => t('exportProgress.saving') }

/** One export, from the user's wish to the file. */
export type ExportJob = {
  /** In force: what does not go with an anonymous export is off. */
  readonly settings: ExportSettings
  readonly signal: AbortSignal
  readonly report: (progress: ExportProgress) => void
}

export type SavedReply = { readonly ok: true } | Exclude<SaveExportReply, { readonly ok: true }>
