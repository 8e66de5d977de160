import { expect, test } from 'vitest'
import { createWheelSteps } from './wheel-steps.ts'

test.each([
  ['single notches', [1, 1, -1], [1, 1, -1]],
  ['notches that count as one and a half', [1.5, 1.5], [1, 1]],
  ['many notches that came as one', [1, 12, -5], [1, 12, -5]],
  ['a touchpad', [0.25, 0.25, 0.25, 0.25, 0.25, 0.25], [1, 0, 0, 0, 1, 0]],
  ['a quick stroke on a touchpad', [0.5, 1.75, 1.5, 0.5, 0.25], [1, 2, 1, 1, 0]],
  ['a touchpad that turns back', [0.25, 0.25, -0.25], [1, 0, -1]],
])('%s', (_, turns, slices) => {
  const steps = createWheelSteps()
  expect(turns.map((notches, at) => steps(notches, at * 16))).toEqual(slices)
})

test('each stroke and notch is answered, but not a finger that rests', () => {
  const steps = createWheelSteps()
  expect([steps(0.05, 0), steps(0.05, 16), steps(0.05, 1000), steps(0.1, 2000)]).toEqual([0, 1, 0, 1])
})
