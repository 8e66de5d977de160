import type { TFunction } from 'i18next'
import { expect, it } from 'vitest'
import { changeLesion, newCellLesions, newWizard, type Hand, type Wizard } from '../../lesions/index.ts'
import type { ToolId } from '../../tools/index.ts'
import { mouseHint } from './mouse-hint.ts'

const keyOf = ((key: string) => key) as TFunction<'viewer'>

type Situation = { readonly tool?: ToolId; readonly busy?: Wizard['busy']; readonly hand?: Partial<Hand>; readonly picksPoint?: boolean }

it.each<[expected: string, Situation]>([
  ['hints.scroll', {}],
  ['hints.scroll', { busy: 'growing' }],
  ['volumeMeasure.auto.seed.waiting', { busy: 'picking' }],
  ['volumeMeasure.auto.box.drawing', { busy: 'drawingBox' }],
  ['volumeMeasure.slice.toolTip.pen', { tool: 'lesion' }],
  ['volumeMeasure.auto.correct.brushErase', { tool: 'lesion', hand: { mode: 'brush', brush: 'take' } }],
  // The first diameter was taken back.
  ['volumeMeasure.abc.a.draw', { tool: 'lesion', hand: { draws: 'b' } }],
  ['layout.linked3DCursorOnTitle', { picksPoint: true }],
])('says %s for %j', (expected, { tool: activeTool = 'scroll', busy = null, hand, picksPoint = false }) => {
  const empty = newCellLesions('cell')
  const list = changeLesion(empty, empty.activeId, (lesion) => ({ ...lesion, wizard: { ...newWizard(true), busy } }))
  expect(mouseHint({ activeTool, lesions: { ...list, hand: { ...empty.hand, ...hand } }, picksPoint }, keyOf)).toBe(expected)
})
