import { expect, test } from 'vitest'
import { openingBounds, sizeToGrowTo } from './window-bounds.ts'

const size = (width: number, height: number) => ({ width, height })
const MINIMUM = size(960, 640)

test.each([
  ['large enough', size(960, 700), size(1920, 1080), undefined],
  ['too low', size(1200, 500), size(1920, 1080), size(1200, 640)],
  ['too narrow', size(500, 800), size(1920, 1080), size(960, 800)],
  ['as large as a small screen', size(800, 600), size(800, 600), undefined],
  ['smaller than a small screen', size(500, 300), size(800, 600), size(800, 600)],
])('a window that is %s', (_, window, screen, expected) => {
  expect(sizeToGrowTo(window, MINIMUM, screen)).toEqual(expected)
})

test.each([
  ['as it is asked for', { x: 0, y: 0, width: 1900, height: 1000 }, { ...size(1280, 800) }],
  ['filling a screen that is too low for it', { x: 70, y: 40, width: 1296, height: 720 }, { ...size(1280, 720), left: 70, top: 40 }],
])('a window opens %s', (_, area, expected) => {
  expect(openingBounds(size(1280, 800), area)).toEqual(expected)
})
