import { DEFAULT_EXPORT_SETTINGS, resolveEffectiveExportSettings, type ExportSettings } from '#shared/windows/export-settings.ts'
import { encodePicture } from '../formats/encode-picture.ts'
import type { ImagePicture } from '../../imaging/index.ts'
import type { CaptureParams } from '../job/capture-params.ts'
import { takePicture } from './take-picture.ts'

/** Copies and snapshots are anonymous, since they are made at a single press without a question. */
export const QUICK_SETTINGS: ExportSettings = resolveEffectiveExportSettings({ ...DEFAULT_EXPORT_SETTINGS, anonymize: true })

let writing: Promise<unknown> = Promise.resolve()

/**
 * Copies a picture of the cell to the clipboard, in its size on screen and always anonymous. The picture is taken at once; `onCanvas`
 * is the image for it if the viewport has gone on to another one.
 */
export async function copyPicture(params: CaptureParams, onCanvas?: ImagePicture): Promise<boolean> {
  const { kind: _, ...quick } = QUICK_SETTINGS
  const picture = await takePicture({ ...params, ...quick }, undefined, onCanvas)
  const image = picture && (await encodePicture(picture, QUICK_SETTINGS))
  await writing
  if (!image) return false
  const copying = vexa.copyImageToClipboard(image)
  writing = copying.catch(() => {})
  return (await copying).ok
}
