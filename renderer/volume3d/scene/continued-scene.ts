/**
 * Takes the user's settings over to another volume of the same series, which comes when more images were found or the
 * gantry tilt was corrected.
 */
import { looksAlike } from '#shared/geometry/view-camera.ts'
import { pointAtShares, sharesAt, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { anatomicalViewOrientation, ANATOMICAL_PRESETS, fitted } from './eye.ts'
import { planesIn, planesThroughMiddle } from './three-planes.ts'
import { startingCutPlane, type CropBox, type VolumeScene } from './volume-scene.ts'

/** A side of the crop box that lay at the end of the volume moves to the new end, or it would begin to cut. */
function boxIn(grid: VolumeGrid, before: VolumeGrid, box: CropBox): CropBox {
  return box.map((corner) => {
    const shares = sharesAt(grid, pointAtShares(before, corner))
    return corner.map((share, axis) => (share === 0 || share === 1 ? share : Math.min(1, Math.max(0, shares[axis]!))))
  }) as unknown as CropBox
}

/** A user who saw the whole volume sees the whole new one. A user who had zoomed in or moved keeps seeing the same part. */
function eyeIn(grid: VolumeGrid, { eye, size, grid: before }: VolumeScene): VolumeScene['eye'] {
  if (!looksAlike(fitted(before, eye, size), eye)) return eye
  // The new slices may have another direction. A view straight from one side of the patient is turned with them.
  const side = ANATOMICAL_PRESETS.find((each) => looksAlike({ ...eye, ...anatomicalViewOrientation(each, before) }, eye))
  return fitted(grid, side ? anatomicalViewOrientation(side, grid) : eye, size)
}

export function continuedScene(before: VolumeScene, grid: VolumeGrid): VolumeScene {
  const { cutPlane, cropBox, planes } = before
  return {
    ...before, grid,
    range: null, highest: Infinity, isShown: false, areGraphicsLost: false, isMoving: false, cutting: null, lesions: [], isMarking: false,
    eye: eyeIn(grid, before),
    cutPlane: cutPlane.isCutting ? cutPlane : startingCutPlane(grid, cutPlane.axis),
    cropBox: boxIn(grid, before.grid, cropBox),
    planes: planes.isOn ? planesIn(grid, before.grid, planes) : planesThroughMiddle(grid),
  }
}
