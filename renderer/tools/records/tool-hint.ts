import type { TFunction } from 'i18next'
import { toolOf, type ToolId } from './tools.ts'

/** What the mouse does with the tool, in one line. */
export function toolHint(id: ToolId, t: TFunction<'viewer'>): string {
  const { hint = 'hints.default', zoomsOnRight } = toolOf(id)
  // The ending says that the middle button pans, as it does beside every other tool.
  const others = zoomsOnRight && id !== 'pan' ? t('hints.scrollSuffix') : ''
  return t(hint, { scroll: others })
}
