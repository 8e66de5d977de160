import { expect, it } from 'vitest'
import type { VoiRange } from '../../imaging/index.ts'
import { chooseWindow, type ChosenWindow, type ImageWindows } from './chosen-window.ts'

const range = (upper: number): VoiRange => ({ lower: 0, upper })
const chosen = (upper: number, isGuess = false): ChosenWindow => ({ range: range(upper), isGuess })
const image = (upper: number, more: Partial<ImageWindows> = {}): ImageWindows => ({
  isItsOwn: false, stored: () => range(upper), fitting: () => range(upper), tellsWindow: () => true, ...more,
})
const mr = { isItsOwn: true }

it.each<[string, ChosenWindow | undefined, VoiRange | undefined, ImageWindows, ChosenWindow]>([
  ['the first image chooses', undefined, undefined, image(80), chosen(80)],
  ['an empty one only guesses', undefined, undefined, image(1, { tellsWindow: () => false }), chosen(1, true)],
  ['and leaves the choice to the next', chosen(1, true), range(1), image(80), chosen(80)],
  ['other images keep the window of the first', chosen(80), range(80), image(50), chosen(80)],
  ['MR images bring their own', chosen(80), range(80), image(50, mr), chosen(50)],
  ['unless they store none', chosen(80), range(80), image(50, { ...mr, stored: () => undefined }), chosen(80)],
  ['so does one in colour, which leaves the choice to the next', chosen(80), range(80), image(255, { ...mr, tellsWindow: () => false }), chosen(255, true)],
  ['never over what the user has set', chosen(80), range(33), image(50, mr), chosen(80)],
  ['nor over what the user has set on an empty image', chosen(1, true), range(33), image(50), chosen(1, true)],
])('%s', (_, before, onScreen, next, after) => {
  expect(chooseWindow(before, onScreen, next)).toEqual(after)
})
