import { expect, it, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import { followElement } from './follow-element.ts'

const nothing = vi.hoisted(() => () => () => {})

vi.mock('../../imaging/index.ts', () => ({
  followLoadFailures: nothing, followRecovery: nothing, followViewport: nothing, dropHalfDrawn: () => {}, stackView: () => ({}),
}))
vi.mock('../../tools/index.ts', () => ({ putDrawingsIntoPictures: nothing, setViewportKind: () => {} }))
vi.mock('./follow-size.ts', () => ({ followSize: nothing }))

it.each([true, false])('comes back where a clip was when its cell went, and else to the image to which the cell was led: %s', (playing) => {
  const noteMoved = vi.fn()
  const state = createStore(() => ({}))
  const cell = {
    cine: { state: createStore(() => ({ playing })) }, loader: { noteMoved }, grid: state, listed: state, reformat: { state }, saved: { follow: nothing },
  }
  const end = followElement({} as HTMLDivElement, cell as unknown as Parameters<typeof followElement>[1])
  expect(noteMoved).not.toHaveBeenCalled()
  end()
  expect(noteMoved).toHaveBeenCalledTimes(playing ? 1 : 0)
})
