/*
 * Checks tilt handling on made-up slices: first whether a tilt is detected and what speaks for it,
 * then whether a correction can be planned and what its upright grid looks like. One helper slides
 * positions by a known angle for both halves, so the angle put in is the one to expect. Several
 * refusals come from spoiling only the last slice of a stack that could otherwise be corrected.
 */
import { expect, test } from 'vitest'
import type { Vector3 } from '../vectors.ts'
import { toRadians } from '../angles.ts'
import { detectGantryTilt, type TiltedSlice } from './gantry-tilt.ts'
import { planGantryTiltCorrection, type SliceGeometry } from './tilt-plan.ts'

const AXIAL = [1, 0, 0, 0, 1, 0] as const

/** Axial slices of 1 mm, each moved along y against the one before. */
const positions = (degrees: number, count = 5): Vector3[] => Array.from({ length: count }, (_, z) => [0, z * Math.tan(toRadians(degrees)), z])
const slices = (degrees: number, gantryDetectorTilt?: number): TiltedSlice[] =>
  positions(degrees).map((imagePositionPatient) => ({ imagePositionPatient, imageOrientationPatient: AXIAL, gantryDetectorTilt }))
/**
 * Its normal is 3 degrees off the others. As the first slice sets the direction, the five slid
 * ones behind it are left out and no step remains to measure.
 */
const turnedFirst: TiltedSlice = { imagePositionPatient: [0, 0, 9], imageOrientationPatient: [1, 0, 0, 0, Math.cos(toRadians(3)), Math.sin(toRadians(3))] }

// A measured angle decides alone: 0.8 degrees stays below the threshold of 1 even where the file
// states 20. A stated angle is reported, without its sign, only where nothing could be measured.
test.each<[string, boolean, number, string, TiltedSlice[]]>([
  ['straight', false, 0, 'none', slices(0)],
  ['slid by 15 degrees', true, 15, 'geometry', slices(15)],
  ['slid and stated', true, 15, 'both', slices(15, -15)],
  ['in any order', true, 15, 'geometry', slices(15).toSorted((a, b) => (a.imagePositionPatient![2] % 2) - (b.imagePositionPatient![2] % 2))],
  ['hardly slid, but stated', false, 0.8, 'none', slices(0.8, 20)],
  ['stated alone', false, 12, 'tag', [{ gantryDetectorTilt: -12 }, { gantryDetectorTilt: -12 }]],
  ['stated as 1 degree', false, 0, 'none', [{ gantryDetectorTilt: 1 }, { gantryDetectorTilt: 1 }]],
  ['behind a first one that is turned', false, 0, 'none', [turnedFirst, ...slices(15)]],
  ['with one twice', true, 15, 'geometry', [slices(15)[0]!, ...slices(15)]],
  ['a single one', false, 0, 'none', slices(15, 15).slice(1, 2)],
])('slices %s', (_, tilted, angleDeg, source, given) => {
  expect(detectGantryTilt(given)).toEqual({ tilted, angleDeg: expect.closeTo(angleDeg, 9), source })
})

/** Oblique slices, with their positions written with so many decimals. A slice taken twice lies 0.002 mm off the second time. */
const written = (mm: number, decimals: number, times: number): TiltedSlice[] =>
  Array.from({ length: 60 * times }, (_, index) => {
    const at = (start: number, part: number, off: number) =>
      Number((start + Math.floor(index / times) * mm * part + (index % times) * off).toFixed(decimals))
    // The shares 0.48, 0.6 and 0.64 are the normal that this orientation gives, so before rounding
    // the slices lie straight behind each other.
    return {
      imagePositionPatient: [at(17.123, 0.48, 0.002), at(34.246, 0.6, -0.002), at(51.369, 0.64, 0.002)],
      imageOrientationPatient: [0.8, 0, -0.6, -0.36, 0.8, -0.48],
    }
  })

// On one decimal the first step is (1, 1.2, 1.2) instead of (0.96, 1.2, 1.28), which alone would
// measure about 2.4 degrees. Summed over many steps, the error fades.
test.each([
  ['on one decimal', written(2, 1, 1)],
  ['on two decimals, each slice taken twice', written(5, 2, 2)],
])('rounded positions are no tilt: %s', (_, given) => {
  expect(detectGantryTilt(given)).toMatchObject({ tilted: false, source: 'none' })
})

const geometry = (ipp: Vector3, changes: Partial<SliceGeometry> = {}): SliceGeometry => ({
  ipp, iop: AXIAL, pixelSpacing: [1, 1], rows: 4, columns: 4, ...changes,
})
const changedLast = (changes: Partial<SliceGeometry>) => positions(15).map((ipp, z) => geometry(ipp, z === 4 ? changes : {}))

// Two limits are tried from both sides: 30 degrees pass and 30.001 do not, and a number of the
// orientation may be off by 0.00005 but not by 0.0002.
test.each<[string, SliceGeometry[]]>([
  ['too_few_slices', [geometry([0, 0, 0])]],
  ['bad_geometry', changedLast({ rows: 0 })],
  ['bad_geometry', changedLast({ columns: 3.5 })],
  ['bad_geometry', changedLast({ pixelSpacing: [1.000002, 1] })],
  ['bad_geometry', changedLast({ ipp: [0, NaN, 4] })],
  ['bad_geometry', positions(0).map(() => geometry([0, 0, 0]))],
  ['inconsistent_orientation', changedLast({ iop: [1, 0, 0.0002, 0, 1, 0] })],
  ['angle_too_large', positions(30.001).map((ipp) => geometry(ipp))],
  ['not_tilted', positions(0).map((ipp) => geometry(ipp))],
  ['nothing', positions(30).map((ipp) => geometry(ipp))],
  ['nothing', changedLast({ iop: [1, 0, 0.00005, 0, 1, 0] })],
])('a correction is refused by %s', (reason, given) => {
  const plan = planGantryTiltCorrection(given)
  expect(plan.ok ? 'nothing' : plan.reason).toBe(reason)
})

test('the upright grid holds every shifted slice', () => {
  const slid = (dy: number) => [geometry([0, 0, 0]), geometry([0, dy, 1]), geometry([0, 2 * dy, 2])]
  // The last slice is shifted by one row of 1 mm, so 4 rows become 5. The angle is atan(0.5 / 1).
  const down = {
    ok: true, order: [0, 1, 2], outRows: 5, outCols: 4, originRow: 0, originCol: 0, outOrigin: [0, 0, 0], spacing: [1, 1, 1],
    shifts: [{ shiftCol: 0, shiftRow: 0 }, { shiftCol: 0, shiftRow: 0.5 }, { shiftCol: 0, shiftRow: 1 }],
    direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]], tiltAngleDeg: expect.closeTo(26.565051, 6),
  }
  expect(planGantryTiltCorrection(slid(0.5))).toEqual(down)
  expect(planGantryTiltCorrection(slid(-0.5))).toMatchObject({ outRows: 5, originRow: -1, outOrigin: [0, -1, 0] })
  const [first, second, third] = slid(0.5) as [SliceGeometry, SliceGeometry, SliceGeometry]
  // The order holds indexes into the given slices: the first slice now stands at index 1. The
  // shifts stay as they were, since they follow that order and not the given one.
  expect(planGantryTiltCorrection([third, first, second])).toEqual({ ...down, order: [1, 2, 0] })
})
