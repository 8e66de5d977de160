/** The scene of another volume of the same series: more of its images were found, or its tilt was corrected. */
import { dot } from '#shared/geometry/vectors.ts'
import { middleOf, voxelAt, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Vector3 } from '#shared/images/instance-record.ts'
import { pointInVolume } from './crop.ts'
import { anatomicalViewOrientation, ANATOMICAL_PRESETS, fitted, type Side } from './eye.ts'
import { planesIn, planesThroughMiddle } from './three-planes.ts'
import { startingCutPlane, type CropBox, type VolumeScene } from './volume-scene.ts'

/** Where the box does not cut, it does not cut what is new either. */
function boxIn(grid: VolumeGrid, before: VolumeGrid, box: CropBox): CropBox {
  const counts = [grid.columns, grid.rows, grid.slices]
  return box.map((corner) => {
    const place = voxelAt(grid, pointInVolume(before, corner))
    return corner.map((share, axis) => (share === 0 || share === 1 ? share : Math.min(1, Math.max(0, (place[axis]! + 0.5) / counts[axis]!))))
  }) as unknown as CropBox
}

/** Whoever sees all of the series still does; whoever looks at a part of it stays there. */
function eyeIn(grid: VolumeGrid, { eye, size, grid: before }: VolumeScene): VolumeScene['eye'] {
  const away = (middle: Vector3) => Math.hypot(...middle.map((part, axis) => part - eye.centre[axis]!))
  const isWhole = away(middleOf(before)) < 1e-3 && Math.abs(fitted(before, eye, size).height / eye.height - 1) < 1e-3
  if (!isWhole) return eye
  // Seen from the front, it still is: the slices may lie otherwise now.
  const isSeenFrom = (side: Side) => {
    const { normal, up } = anatomicalViewOrientation(side, before)
    return dot(normal, eye.normal) > 0.9999 && dot(up, eye.up) > 0.9999
  }
  const side = ANATOMICAL_PRESETS.find(isSeenFrom)
  return fitted(grid, side ? anatomicalViewOrientation(side, grid) : eye, size)
}

export function continuedScene(before: VolumeScene, grid: VolumeGrid): VolumeScene {
  const { cutPlane, cropBox, planes } = before
  return {
    ...before, grid,
    range: null, isShown: false, areGraphicsLost: false, isMoving: false, cutting: null, lesions: [], isMarking: false,
    eye: eyeIn(grid, before),
    cutPlane: cutPlane.isCutting ? cutPlane : startingCutPlane(grid, cutPlane.axis),
    cropBox: boxIn(grid, before.grid, cropBox),
    planes: planes.isOn ? planesIn(grid, before.grid, planes) : planesThroughMiddle(grid),
  }
}
