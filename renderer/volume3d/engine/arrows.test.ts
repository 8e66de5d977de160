import { expect, it, vi } from 'vitest'
import { addArrow, arrows, followArrows } from './arrows.ts'

// The toolkit tests whether an element is one of these, and Node has no such class.
vi.stubGlobal('HTMLDivElement', EventTarget)

it('puts an arrow on the tissue that it was drawn on, although the tilt correction has brought another volume since', () => {
  const upright = { columns: 9, rows: 9, slices: 41, origin: [0, 0, 0], spacing: [1, 1, 1], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]] } as const
  const end = followArrows(upright)
  addArrow({ tip: [4, 4, 40], tail: [4, 4, 20], text: '' }, { ...upright, lean: [0, 0.1, 0] })
  expect(arrows.getState()).toMatchObject([{ tip: [4, 6, 40], tail: [4, 4, 20] }])
  end()
})
