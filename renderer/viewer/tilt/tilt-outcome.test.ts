import { expect, it, vi } from 'vitest'
import { gantryTiltAngleBucket, gantryTiltNotice } from './tilt-outcome.ts'

vi.mock('./tilt-choice.ts', () => ({}))

const corrected = { requested: true, applied: true, angleDeg: 15 }
const refused = { requested: true, applied: false, reason: 'no_headroom' } as const

it.each([
  ['notice', 'nobody has asked yet', { isLoading: false, isWanted: false }],
  ['working', 'the correction is being made', { isLoading: true, isWanted: true }],
  ['working', 'it is being taken back', { isLoading: true, isWanted: false, shown: corrected }],
  ['corrected', 'it was made', { isLoading: false, isWanted: true, shown: corrected }],
  ['notice noMemory', 'memory was short this time', { isLoading: false, isWanted: true, shown: refused }],
  ['notice tooLarge', 'an earlier load found the angle too large', { isLoading: false, isWanted: false, failureReason: 'angle_too_large' }],
  ['notice', 'there was no tilt to correct', { isLoading: false, isWanted: true, shown: { ...refused, reason: 'not_tilted' } }],
] as const)('says "%s" where %s', (notice, _, view) => {
  const { notice: said, refusal } = gantryTiltNotice(view)
  expect([said, refusal].filter(Boolean).join(' ')).toBe(notice)
})

it('counts angles in three sizes', () => {
  expect([0.5, 4.99, 5, -7, 15].map(gantryTiltAngleBucket)).toEqual(['1-5', '1-5', '5-15', '5-15', '15+'])
})
