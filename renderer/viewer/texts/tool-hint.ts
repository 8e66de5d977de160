/** What the mouse does with the active tool, in one line. */
import type { TFunction } from 'i18next'
import { TOOL } from '../../imaging/index.ts'

const HINT_BY_TOOL = {
  [TOOL.stackScroll]: 'scroll',
  [TOOL.windowLevel]: 'windowLevel',
  [TOOL.windowLevelRegion]: 'windowLevelRegion',
  [TOOL.probe]: 'probe',
  [TOOL.bidirectional]: 'bidirectional',
  [TOOL.pan]: 'pan',
  [TOOL.zoom]: 'zoom',
  [TOOL.magnify]: 'magnify',
  [TOOL.length]: 'length',
  [TOOL.angle]: 'angle',
  [TOOL.cobbAngle]: 'cobb',
  [TOOL.label]: 'label',
  [TOOL.rectangle]: 'rect',
  [TOOL.ellipse]: 'ellipse',
  [TOOL.arrow]: 'arrow',
  [TOOL.freehand]: 'freehand',
} as const

/** With these the other buttons zoom, pan and scroll, as the hint's ending says. */
const USUAL_OTHER_BUTTONS: ReadonlySet<string> = new Set([
  TOOL.stackScroll, TOOL.windowLevel, TOOL.windowLevelRegion, TOOL.magnify,
])

const MEASURED_IN_MM: ReadonlySet<string> = new Set([TOOL.length, TOOL.bidirectional, TOOL.angle, TOOL.cobbAngle])

export function toolHint(tool: string, t: TFunction<'viewer'>): string {
  const hint = tool in HINT_BY_TOOL ? HINT_BY_TOOL[tool as keyof typeof HINT_BY_TOOL] : 'default'
  return t(`hints.${hint}`, { scroll: USUAL_OTHER_BUTTONS.has(tool) ? t('hints.scrollSuffix') : '' })
}

/** Without a pixel spacing their results mean little. */
export const isMeasuredInMm = (tool: string): boolean => MEASURED_IN_MM.has(tool)
