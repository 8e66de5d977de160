import { expect, it, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { followViewport } from '../../imaging/index.ts'
import { followElement } from './follow-element.ts'

const nothing = vi.hoisted(() => () => () => {})
type Listener = Parameters<typeof followViewport>[2]
const followed = vi.hoisted(() => ({ viewport: undefined as Listener | undefined, onDrawn: () => {} }))

vi.mock('../../imaging/index.ts', () => ({
  followLoadFailures: nothing, followPictures: nothing, followRecovery: nothing, followViewport: (_element: unknown, _id: string, listener: Listener) => ((followed.viewport = listener), () => {}), dropHalfDrawn: () => {}, stackView: () => ({}),
}))
vi.mock('../../tools/index.ts', () => ({
  calibrations: { subscribe: nothing }, followDrawings: (listener: Pick<typeof followed, 'onDrawn'>) => (Object.assign(followed, listener), () => {}), putDrawingsIntoPictures: nothing, setViewportKind: () => {},
}))
const element = Object.assign(new EventTarget(), { parentElement: new EventTarget() }) as unknown as HTMLDivElement
vi.mock('./follow-size.ts', () => ({ followSize: nothing }))

it.each([true, false])('comes back where a clip was when its cell went, and else to the image to which the cell was led: %s', (playing) => {
  const noteMoved = vi.fn()
  const state = createStore(() => ({}))
  const cell = {
    cine: { state: createStore(() => ({ playing })) }, loader: { noteMoved }, grid: state, listed: state, reformat: { state }, saved: { follow: nothing }, tools: { activeTool: state },
  }
  const end = followElement(element, cell as unknown as Parameters<typeof followElement>[1])
  expect(noteMoved).not.toHaveBeenCalled()
  end()
  expect(noteMoved).toHaveBeenCalledTimes(playing ? 1 : 0)
})

it.each([
  ['scroll', false, 1],
  ['scroll', true, 0],
  ['windowLevel', false, 0],
])('with the tool %s, a window that the program has asked for: %s, is counted as drift %d times', (tool, isPresented, times) => {
  const noteDrift = vi.fn()
  const state = createStore(() => ({}))
  const cell = {
    grid: state, listed: state, reformat: { state, isUnfinished: () => true }, saved: { follow: nothing }, cine: { state: createStore(() => ({ playing: false })) }, isReady: () => true,
    loader: {}, look: { noteDrift, noteChange: () => {} }, tools: { activeTool: createStore(() => tool) },
  }
  followElement(element, cell as unknown as Parameters<typeof followElement>[1])
  vi.stubGlobal('requestAnimationFrame', () => 0)
  followed.viewport!.onWindow!({ lower: 0, upper: 1 }, isPresented)
  expect(noteDrift).toHaveBeenCalledTimes(times)
  vi.unstubAllGlobals()
})

it.each([0, 1])('only the active cell warns again of its measurements when the user has drawn on one: %d', (activeSlot) => {
  const warns = createStore(() => false)
  const state = createStore(() => ({}))
  const cell = {
    slot: 0, grid: createStore(() => ({ activeSlot })), listed: state, reformat: { state }, saved: { follow: nothing }, cine: { state }, loader: {},
    tools: { activeTool: state, warns },
  }
  followElement(element, cell as unknown as Parameters<typeof followElement>[1])
  followed.onDrawn()
  expect(warns.getState()).toBe(activeSlot === 0)
})
