import type { TFunction } from 'i18next'
import { toolOf, type ToolId } from './tools.ts'

/** One line that says what the mouse does while the tool is chosen. */
export function toolHint(id: ToolId, t: TFunction<'viewer'>): string {
  const { hint = 'hints.default', zoomsOnRight } = toolOf(id)
  // The pan tool has no such ending, since that says that the middle button pans.
  const others = zoomsOnRight && id !== 'pan' ? t('hints.scrollSuffix') : ''
  return t(hint, { scroll: others })
}
