import { parseDicomLimitCode } from '#shared/settings/limits.ts'
import { isSourceChanged } from '#shared/errors/source-changed.ts'
import { NoGraphicsError, UnreadableImageError } from '../../imaging/index.ts'

/** Keys of messages under "viewport.". Only the text for 'sourceChanged' stands elsewhere. */
type LoadErrorKey =
  | 'sourceChanged' | 'failedLoad' | 'fileTooLarge' | 'frameCountExceeded' | 'pathNotAllowed' | 'noPixels' | 'damagedImage' | 'unsupportedImage' | 'imageTooLarge'
  | 'lateImage' | 'forbiddenImage' | 'noGraphics'

const KEY_OF_REASON = {
  noPixels: 'noPixels', damaged: 'damagedImage', unsupported: 'unsupportedImage', tooLarge: 'imageTooLarge', late: 'lateImage',
  forbidden: 'forbiddenImage',
} as const

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

export function loadErrorKey(error: unknown): LoadErrorKey {
  if (error instanceof UnreadableImageError) return KEY_OF_REASON[error.reason]
  if (error instanceof NoGraphicsError) return 'noGraphics'
  if (isSourceChanged(error)) return 'sourceChanged'
  if (messageOf(error).includes('PATH_NOT_GRANTED')) return 'pathNotAllowed'
  return parseDicomLimitCode(error) ?? 'failedLoad'
}
