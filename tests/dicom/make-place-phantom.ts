/**
 * A body whose pixels tell where in the patient they lie, so that any picture of it can be read back: those of a slice, of a
 * rebuilt plane, of an export.
 */
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { Attributes } from './attributes.ts'
import { makeDicom } from './make-dicom.ts'

/** The edge of the body in mm. It begins at the origin of the patient. */
export const EDGE_MM = 54
const VOXEL_MM = 2
/** Neighbouring blocks of this size tell other coordinates, so that each plane shows all three. */
export const BLOCK_MM = 18

const AXES = ['x', 'y', 'z'] as const
export type Axis = (typeof AXES)[number]

/** The darkest greys tell the x of a point, the next ones its y, and the brightest its z. */
const GREYS = 81
const GREYS_PER_VOXEL = 3
const DARKEST = 3
/** Graphics draw a grey up to this much too dark. */
const TOO_DARK = 2

function greyAt(point: Vector3): number {
  const axis = point.reduce((sum, mm) => sum + Math.floor(mm / BLOCK_MM), 0) % 3
  return DARKEST + axis * GREYS + Math.round(point[axis]! / VOXEL_MM) * GREYS_PER_VOXEL
}

type Series = {
  readonly name: string
  readonly number: number
  /** The two directions of an image: along a row and down a column. The slices follow each other along the third. */
  readonly along?: readonly [Axis, Axis]
  /** From slice to slice, in mm. */
  readonly sliceMm?: number
  readonly more?: Attributes
}

/** The images of one series of the body. Its window shows each grey as it is stored. */
export function makePlacePhantom({ name, number, along = ['x', 'y'], sliceMm = VOXEL_MM, more }: Series): [file: string, content: Buffer][] {
  const across = AXES.find((axis) => !along.includes(axis))!
  const side = EDGE_MM / VOXEL_MM
  const directionOf = (axis: Axis) => AXES.map((each) => Number(each === axis))
  return Array.from({ length: Math.ceil(EDGE_MM / sliceMm) }, (_, index) => {
    const height = index * sliceMm
    const place = { x: 0, y: 0, z: 0, [across]: height }
    const attributes: Attributes = {
      // Planes are rebuilt of far fewer slices of an MR than of a CT.
      Modality: 'MR',
      Columns: side, Rows: side, PixelSpacing: [VOXEL_MM, VOXEL_MM], SliceThickness: sliceMm, WindowCenter: 128, WindowWidth: 256,
      FrameOfReferenceUID: '1.2.826.0.1.3680043.10.1.9', SeriesNumber: number, SeriesDescription: name, InstanceNumber: index + 1,
      ImagePositionPatient: AXES.map((axis) => place[axis]), ImageOrientationPatient: along.flatMap(directionOf), ...more,
    }
    const pixel = (column: number, row: number) => {
      const point = { ...place, [along[0]]: column * VOXEL_MM, [along[1]]: row * VOXEL_MM }
      return greyAt([point.x, point.y, point.z])
    }
    return [`${name}${index + 1}`, makeDicom(attributes, { pixel })]
  })
}

/** The plane that a picture of the body shows, such as "z 24", as its own greys tell it. Undefined if it shows none, or several. */
export function planeInPicture(greys: readonly number[]): string | undefined {
  const found = AXES.flatMap((axis, at) => {
    const from = DARKEST - TOO_DARK + at * GREYS
    const told = greys.filter((grey) => grey >= from && grey < from + GREYS).map((grey) => Math.round((grey - from - TOO_DARK / 2) / GREYS_PER_VOXEL) * VOXEL_MM)
    const counts = new Map<number, number>()
    for (const mm of told) counts.set(mm, (counts.get(mm) ?? 0) + 1)
    const [[most, count] = [0, 0]] = [...counts].toSorted(([, a], [, b]) => b - a)
    // Where pixels of two blocks meet, a picture blends them into greys that mean nothing.
    return count > told.length / 2 ? `${axis} ${most}` : []
  })
  return found.length === 1 ? found[0] : undefined
}
