import { expect, it } from 'vitest'
import type { HeldWork } from '#shared/windows/held-work.ts'
import type { Held } from './held-work.ts'
import { workToAskAbout, type Left } from './what-goes.ts'

/** A lesion, three lengths and an export in the main window, and two lengths and a cut in its 3-D window. */
const held: Held = { here: { lesions: 1, lengths: 3, angles: 0, exports: 1 }, inAdvancedWindow: { lengths: 2, cuts: 1 }, isGivenUp: false }
const asked = (left: Left, change: Partial<Held> = {}, lesions = 1, asksAboutDrawings = true) =>
  workToAskAbout(left, { held: { ...held, ...change }, lesions, asksAboutDrawings })

it.each<[string, HeldWork, HeldWork]>([
  ['another series in the cell: drawings stay with their images', asked('lesions'), { lesions: 1 }],
  ['another series in a cell without lesions', asked('lesions', {}, 0), {}],
  ['the planes of MPR', asked('planes', { here: { lengths: 2 }, inAdvancedWindow: {} }, 0), { lengths: 2 }],
  ['3-D for MPR', asked('advancedWindow', {}, 0), { lengths: 2, cuts: 1 }],
  ['the study, and its 3-D window with it', asked('study'), { lesions: 1, lengths: 5, cuts: 1, exports: 1 }],
  ['the window', asked('window'), { lesions: 1, lengths: 5, cuts: 1, exports: 1 }],
  ['a study without drawings', asked('study', { here: {}, inAdvancedWindow: {} }, 0), {}],
  ['the study, by somebody who does not want to be asked about drawings', asked('study', {}, 1, false), { lesions: 1, exports: 1 }],
  ['the same with drawings alone', asked('window', { here: { lengths: 3 } }, 0, false), {}],
  ['the window, after the user has agreed', asked('window', { isGivenUp: true }), {}],
])('whoever leaves %s is asked about what he loses', (_, toAsk, expected) => {
  expect(toAsk).toEqual(expected)
})
