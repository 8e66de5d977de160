import { expect, it } from 'vitest'
import type { VoiRange } from '../../imaging/index.ts'
import { chooseWindow, type ChosenWindow, type ImageWindows } from './chosen-window.ts'

const range = (upper: number): VoiRange => ({ lower: 0, upper })

/** The images and where their windows end; a 0 stands for one that tells nothing or is not loaded. */
const WINDOWS: Readonly<Record<string, number>> = { first: 3, second: 50, middle: 80, empty: 0, ankle: 12, chest: 30, stated: 40, 'stated too': 45 }
const VOLUME = ['first', 'second', 'middle', 'empty', 'stated', 'stated too']
const isStored = (imageId: string) => imageId.startsWith('stated')

const chosen = (from: string, isGuess = false): ChosenWindow => ({ range: range(WINDOWS[from]!), from, isStored: isStored(from), isGuess })
const slice = (imageId: string, more: Partial<ImageWindows> = {}): ImageWindows => ({
  imageId,
  spokesman: 'middle',
  isLike: (other) => VOLUME.includes(other),
  isGrowing: false,
  storesWindow: isStored,
  tellsWindow: (id) => WINDOWS[id]! > 0,
  windowOf: (id) => range(WINDOWS[id]!),
  ...more,
})
const alone = (imageId: string, more: Partial<ImageWindows> = {}) => slice(imageId, { spokesman: imageId, isLike: () => false, ...more })
const isGrowing = true

it.each<[string, ChosenWindow | undefined, number | undefined, ImageWindows, ChosenWindow]>([
  ['the slice on which a volume opens has the window of its file', undefined, undefined, slice('stated'), chosen('stated')],
  ['which stays for all others', chosen('stated'), 40, slice('stated too'), chosen('stated')],
  ['also where these state none', chosen('stated'), 40, slice('second'), chosen('stated')],
  ['the middle speaks for a first slice whose file states none', undefined, undefined, slice('first'), chosen('middle')],
  ['and for all others', chosen('middle'), 80, slice('second'), chosen('middle')],
  ['the first does while the middle is not there', undefined, undefined, slice('first', { spokesman: 'empty' }), chosen('first')],
  ['and others go on with that', chosen('first'), 3, slice('second', { spokesman: 'empty' }), chosen('first')],
  ['until it is there', chosen('first'), 3, slice('first'), chosen('middle')],
  ['which it is not before the scan has ended', chosen('first'), 3, slice('second', { isGrowing }), chosen('first')],
  ['an empty slice only guesses', undefined, undefined, slice('empty', { spokesman: 'empty' }), chosen('empty', true)],
  ['and leaves the choice to the next', chosen('empty', true), 0, slice('second', { spokesman: 'empty', isGrowing }), chosen('second')],
  ['each radiograph has its own', chosen('chest'), 30, alone('ankle'), chosen('ankle')],
  ['also during a scan', chosen('chest'), 30, alone('ankle', { isGrowing }), chosen('ankle')],
  ['slices after their overview have theirs', chosen('chest'), 30, slice('first'), chosen('middle')],
  ['never over what the user has set on another radiograph', chosen('chest'), 33, alone('ankle'), chosen('chest')],
  ['on another slice', chosen('first'), 33, slice('second'), chosen('first')],
  ['or on an empty one', chosen('empty', true), 33, slice('second'), chosen('empty', true)],
])('%s', (_, before, onScreen, image, after) => {
  expect(chooseWindow(before, onScreen === undefined ? undefined : range(onScreen), image)).toEqual(after)
})
