import { expect, test, vi } from 'vitest'
import type { DevTools } from '../browser/devtools-pipe.ts'
import type { PageSession } from './page-session.ts'
import { createWindowBounds, openingBounds, sizeToGrowTo } from './window-bounds.ts'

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

test.each([
  ['keeps its place, to which the user may just have moved it', 0, {}],
  ['stays on the screen', 1700, { left: 1024 + 1600 - 1014 }],
])('a window that is too low grows and %s', async (_, left, place) => {
  vi.useFakeTimers()
  const send = vi.fn(async (method: string) => (method === 'Browser.getWindowForTarget' ? { windowId: 1, bounds: { windowState: 'normal', left, ...size(1014, 500) } } : {}))
  const page = { evaluate: async () => ({ x: 1024, y: 0, ...size(1600, 1000), isFrameCounted: true }) }
  const options = { fragment: '', ...size(1014, 800), minWidth: MINIMUM.width, minHeight: MINIMUM.height, maximised: false }
  createWindowBounds({ send } as unknown as DevTools, { targetId: 'window', sessionId: '' }, page as unknown as PageSession, options).resized()
  await vi.runAllTimersAsync()
  vi.useRealTimers()
  expect(send).toHaveBeenLastCalledWith('Browser.setWindowBounds', { windowId: 1, bounds: { ...size(1014, 640), ...place } })
})
