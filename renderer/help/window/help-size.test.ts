import { expect, it } from 'vitest'
import { clampHelpSize, defaultHelpSize, resizeHelpSize } from './help-size.ts'

it.each([
  ['as asked', [800, 600], [1280, 800], [800, 600]],
  ['a margin around it', [2000, 2000], [1280, 800], [1248, 768]],
  ['never too small', [10, 10], [1280, 800], [560, 360]],
  ['not even in a small window', [800, 600], [591, 391], [560, 360]],
  ['whole pixels', [800.4, 600.6], [1280, 800], [800, 601]],
] as const)('%s', (_what, [w, h], [windowWidth, windowHeight], [width, height]) => {
  expect(clampHelpSize({ w, h }, windowWidth, windowHeight)).toEqual({ w: width, h: height })
})

it('begins with nine tenths of the height at most', () => {
  expect(defaultHelpSize(1280, 1000)).toEqual({ w: 896, h: 720 })
  expect(defaultHelpSize(1280, 700)).toEqual({ w: 896, h: 630 })
})

it.each([
  ['e', [10, 50], [820, 600]],
  ['w', [-10, 50], [820, 600]],
  ['n', [50, -10], [800, 620]],
  ['se', [10, 10], [820, 620]],
  ['nw', [10, 10], [780, 580]],
  ['ne', [5000, 5000], [1248, 360]],
] as const)('keeps its edge "%s" under the pointer', (edge, [dx, dy], [w, h]) => {
  expect(resizeHelpSize({ w: 800, h: 600 }, edge, dx, dy, 1280, 800)).toEqual({ w, h })
})
