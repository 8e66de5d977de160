import { DEFAULT_EXPORT_SETTINGS, resolveEffectiveExportSettings, type ExportSettings } from '#shared/export-settings.ts'
import type { CaptureParams } from '../../viewer/index.ts'
import { encodePicture } from './encode-picture.ts'
import { takePicture } from './take-picture.ts'

/** What leaves the program at a single press is anonymous. */
export const QUICK_SETTINGS: ExportSettings = resolveEffectiveExportSettings({ ...DEFAULT_EXPORT_SETTINGS, anonymize: true })

type CopyReply = { readonly ok: true } | { readonly ok: false; readonly code: 'captureFailed' | 'clipboardFailed' }

/** The picture as it is on screen, whatever else the parameters ask for. */
export async function copyPicture(params: CaptureParams): Promise<CopyReply> {
  const { kind: _, ...quick } = QUICK_SETTINGS
  const picture = await takePicture({ ...params, ...quick })
  const image = picture && (await encodePicture(picture, QUICK_SETTINGS))
  if (!image) return { ok: false, code: 'captureFailed' }
  const { ok } = await vexa.copyImageToClipboard(image)
  return ok ? { ok } : { ok, code: 'clipboardFailed' }
}
