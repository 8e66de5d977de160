import type { TFunction } from 'i18next'
import { toolOf, type ToolId } from './tools.ts'

/** One line that says what the mouse does while the tool is chosen. */
export function toolHint(id: ToolId, t: TFunction<'viewer'>): string {
  const { hint = 'hints.default', zoomsOnRight } = toolOf(id)
  return t(hint, { scroll: zoomsOnRight ? t('hints.scrollSuffix') : '' })
}
