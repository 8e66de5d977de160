import { expect, test } from 'vitest'
import { volumePanelUiScaleForWindow, volumePanelWidthForCell } from './cell-float.ts'

test('the panel fits its cell and its window, within reason', () => {
  expect([200, 250, 300, 400].map(volumePanelWidthForCell)).toEqual([180, 214, 264, 300])
  expect([0, 800, 1080, 1300].map(volumePanelUiScaleForWindow)).toEqual([1, 0.85, 1, 1.05])
})
