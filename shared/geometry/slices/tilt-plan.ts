/**
 * How the slices of a tilted series are shifted back onto an upright grid. Each slice stays in its plane and only moves
 * within it, so that the anatomy stands straight and distances are those of the patient.
 */
import { gantryTiltGeometryAngleDeg } from './gantry-tilt.ts'
import { directionsOf, planeNormalFromIop } from './slice-plane.ts'
import { along, dot, lengthOf, minus, type Vector3 } from '../vectors.ts'

export type SliceGeometry = {
  readonly ipp: Vector3
  /** Row direction, then column direction. */
  readonly iop: readonly number[]
  /** From row to row, from column to column, in mm. */
  readonly pixelSpacing: readonly [number, number]
  readonly rows: number
  readonly columns: number
}

/** How far a slice lies from the first one, in pixels along its rows and along its columns. */
export type SliceShift = { readonly shiftCol: number; readonly shiftRow: number }

export type TiltRefusal = 'too_few_slices' | 'bad_geometry' | 'inconsistent_orientation' | 'angle_too_large' | 'not_tilted'

/** The upright grid. Slice z of it shows the given slice `order[z]`, moved by `shifts[z]`. */
export type TiltGrid = {
  readonly order: readonly number[]
  readonly shifts: readonly SliceShift[]
  readonly outRows: number
  readonly outCols: number
  /** The pixel of the first slice at which the grid begins, in whole pixels; 0 or below. */
  readonly originRow: number
  readonly originCol: number
  /** The position in the patient of the first pixel of the first slice. */
  readonly outOrigin: Vector3
  /** From column to column, from row to row, from slice to slice, in mm. */
  readonly spacing: Vector3
  /** Along a row, along a column, along the normal. */
  readonly direction: readonly [Vector3, Vector3, Vector3]
  readonly tiltAngleDeg: number
}

type GantryTiltPlan = ({ readonly ok: true } & TiltGrid) | { readonly ok: false; readonly reason: TiltRefusal }

/** No gantry tilts further. Such slices lie beside each other for another reason. */
const MAX_ANGLE_DEG = 30
/** Rounding may make an angle of exactly 30 degrees come out a little above. */
const ROUNDING_DEG = 1e-6
/** Smaller shifts would change no pixel. */
const NOT_TILTED_SHIFT_PX = 0.01
/**
 * Slices are only shifted, neither turned nor scaled, so all must have been taken alike. They come from one scan, whose files
 * repeat directions and pixel spacing: each number of a direction may differ by this much, and the spacing by this much in mm.
 */
const SAME_DIRECTION_PART = 1e-4
const SAME_SPACING_MM = 1e-6
/** Directions are rounded, but one whose length is further from 1 is none. */
const UNIT_LENGTH_TOLERANCE = 0.01

const isCount = (value: number) => Number.isInteger(value) && value >= 1
const isUnit = (vector: Vector3) => Math.abs(lengthOf(vector) - 1) <= UNIT_LENGTH_TOLERANCE

function sliceIsFinite({ ipp, iop, pixelSpacing, rows, columns }: SliceGeometry): boolean {
  const isPlaced = iop.length >= 6 && [...ipp, ...iop].every(Number.isFinite)
  return isPlaced && pixelSpacing.every((mm) => mm > 0 && mm < Infinity) && isCount(rows) && isCount(columns)
}

/** The first whole pixel that is not beyond any shift, and how many more pixels it takes to hold all shifts. */
function boundsOf(shifts: readonly number[]): readonly [first: number, reach: number] {
  const first = Math.floor(Math.min(...shifts))
  return [first, Math.ceil(Math.max(...shifts)) - first]
}

const refuse = (reason: TiltRefusal): GantryTiltPlan => ({ ok: false, reason })

export function planGantryTiltCorrection(slices: readonly SliceGeometry[]): GantryTiltPlan {
  const [first] = slices
  if (!first || slices.length < 2) return refuse('too_few_slices')
  if (!slices.every(sliceIsFinite)) return refuse('bad_geometry')
  const isTurned = ({ iop }: SliceGeometry) => iop.some((part, axis) => Math.abs(part - first.iop[axis]!) > SAME_DIRECTION_PART)
  if (slices.some(isTurned)) return refuse('inconsistent_orientation')
  const { pixelSpacing: [rowSpacing, columnSpacing], rows, columns } = first
  const hasSameGrid = ({ pixelSpacing, ...size }: SliceGeometry) =>
    size.rows === rows &&
    size.columns === columns &&
    pixelSpacing.every((mm, axis) => Math.abs(mm - first.pixelSpacing[axis]!) <= SAME_SPACING_MM)
  const [rowDirection, columnDirection] = directionsOf(first.iop)
  const normal = planeNormalFromIop(first.iop)
  const angle = gantryTiltGeometryAngleDeg(
    slices.map(({ ipp }) => ({ imagePositionPatient: ipp, imageOrientationPatient: [...rowDirection, ...columnDirection] as const })),
  )
  const isSound = slices.every(hasSameGrid) && isUnit(rowDirection) && isUnit(columnDirection)
  if (!isSound || !normal || angle === undefined) return refuse('bad_geometry')
  if (angle > MAX_ANGLE_DEG + ROUNDING_DEG) return refuse('angle_too_large')

  const heights = slices.map(({ ipp }) => dot(ipp, normal))
  const order = heights.map((_, index) => index).toSorted((a, b) => heights[a]! - heights[b]!)
  const start = slices[order[0]!]!.ipp
  const shifts = order.map((index): SliceShift => {
    const way = minus(slices[index]!.ipp, start)
    const beside = along(way, [-dot(way, normal), normal])
    return { shiftCol: dot(beside, rowDirection) / columnSpacing, shiftRow: dot(beside, columnDirection) / rowSpacing }
  })
  if (shifts.every(({ shiftCol, shiftRow }) => Math.max(Math.abs(shiftCol), Math.abs(shiftRow)) < NOT_TILTED_SHIFT_PX)) {
    return refuse('not_tilted')
  }
  const span = heights[order.at(-1)!]! - heights[order[0]!]!
  const [originCol, extraCols] = boundsOf(shifts.map(({ shiftCol }) => shiftCol))
  const [originRow, extraRows] = boundsOf(shifts.map(({ shiftRow }) => shiftRow))
  return {
    ok: true,
    order,
    shifts,
    outRows: rows + extraRows,
    outCols: columns + extraCols,
    originRow,
    originCol,
    outOrigin: along(start, [originCol * columnSpacing, rowDirection], [originRow * rowSpacing, columnDirection]),
    spacing: [columnSpacing, rowSpacing, span / (slices.length - 1)],
    direction: [rowDirection, columnDirection, normal],
    tiltAngleDeg: angle,
  }
}
