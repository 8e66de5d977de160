/*
 * Covers both ways in which leadsAgainst decides: by the series where it runs mostly along the
 * plane's normal, and otherwise by the fixed direction of rebuilt planes.
 */
import { expect, it } from 'vitest'
import { seenFrom, type Side } from '../body-planes.ts'
import type { Vector3 } from '../vectors.ts'
import { leadsAgainst } from './slice-way.ts'

/**
 * Its length does not matter, because leadsAgainst scales it to 1.
 */
const HEADWARD: Vector3 = [0, 0, 107]

// The tilted way is 104.4 long with 100 along the third axis; that share of 0.958 exceeds 0.7071,
// so the series decides.
it.each<[string, Side, Vector3, boolean]>([
  ['images from the feet to the head, in their own plane', 'I', HEADWARD, true],
  ['images from the head to the feet, in their own plane', 'I', [0, 0, -107], false],
  ['images of a tilted gantry, in their own plane', 'I', [0, 30, 100], true],
  ['from the front to the back', 'A', HEADWARD, true],
  ['from the right to the left', 'L', HEADWARD, false],
  ['from the head to the feet', 'I', [50, 0, 0], false],
  ['images from the back to the front, in their own plane', 'A', [0, -60, 0], false],
])('leads through %s', (_what, side, seriesWay, isAgainst) => {
  expect(leadsAgainst(seenFrom(side).normal, seriesWay)).toBe(isAgainst)
})
