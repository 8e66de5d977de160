/** Finds out whether a freehand loop takes anything away. */
import { dot, type Vector3 } from '#shared/geometry/vectors.ts'
import { placeOnView, pointBehind } from '#shared/geometry/view-place.ts'
import { pointAtShares } from '#shared/geometry/volume-grid.ts'
import type { Cut, Outline } from '../../../workers/volume3d/messages.ts'
import { seenFrom } from '../../../workers/volume3d/painting/colour-table.ts'
import { maskOf } from '../../../workers/volume3d/voxels/cut.ts'
import { MPR_3D_BONE_THRESHOLD_MIN_HU } from '../colourings/bone-colouring.ts'
import { MR_3D_INTENSITY_MIN } from '../colourings/mr-colourings.ts'
import { colouringOf, type VolumeScene } from './volume-scene.ts'

/** The corners of the volume's six faces, as shares of its sides. */
const FACES = [0, 1, 2].flatMap((axis) =>
  [0, 1].map((end) => ([[0, 0], [0, 1], [1, 1], [1, 0]] as const).map((corner) => corner.toSpliced(axis, 0, end as 0 | 1) as unknown as Vector3)),
)

/**
 * A loop beside the volume takes nothing away, and neither does one where earlier loops have left nothing. Of these, only those count
 * that were drawn from the same side.
 */
export function takesAway({ outline, eye, width, height, grid }: Cut, earlier: readonly Cut[]): boolean {
  const pixelsIn = (corners: Outline) => maskOf(corners, width, height).pixels
  const placeOf = (point: Vector3) => placeOnView(eye, { width, height }, point)
  const faces = FACES.map((face) => pixelsIn(face.map((corner) => placeOf(pointAtShares(grid, corner)))))
  const gone = earlier
    .filter((cut) => cut.grid === grid && Math.abs(dot(cut.eye.normal, eye.normal)) > 1 - 1e-9)
    .map((cut) => pixelsIn(cut.outline.map((place) => placeOf(pointBehind(cut.eye, cut, place)))))
  return pixelsIn(outline).some((isInside, at) => isInside === 1 && faces.some((face) => face[at] === 1) && !gone.some((loop) => loop[at] === 1))
}

/** The value up to which nothing is seen of the volume: not now, and no surface with its slider at the lowest. A loop over air takes no more. */
export function seenAbove(scene: Pick<VolumeScene, 'range' | 'boneThreshold' | 'isAngio' | 'mr'>): number {
  const lowest = { boneThreshold: MPR_3D_BONE_THRESHOLD_MIN_HU, mr: { ...scene.mr, projection: 'vr', intensity: MR_3D_INTENSITY_MIN } } as const
  return Math.min(seenFrom(colouringOf(scene)), seenFrom(colouringOf({ ...scene, ...lowest })))
}
