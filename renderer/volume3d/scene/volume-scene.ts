/** Everything that decides what the 3-D view shows. There is one scene for each volume. */
import { createStore } from 'zustand/vanilla'
import type { Side } from '#shared/geometry/body-planes.ts'
import { along, type Vector3 } from '#shared/geometry/vectors.ts'
import type { ViewCamera } from '#shared/geometry/view-camera.ts'
import { middleOf, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Size } from '#shared/geometry/view-place.ts'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { colourParts } from '../../ui/index.ts'
import type { Colouring, Cut, Plane, Scene } from '../../../workers/volume3d/messages.ts'
import type { MrIntensityRange } from '../../../workers/volume3d/mr-range.ts'
import { buildBoneVrPreset, MPR_3D_DEFAULT_BONE_THRESHOLD_HU } from '../colourings/bone-colouring.ts'
import { CT_MIP_COLOURING } from '../colourings/ct-mip-colouring.ts'
import {
  buildMrMipPreset, buildMrSurfacePreset, buildMrVesselPreset, mrSliceGreys, startingMrTuning, type MrTuning,
} from '../colourings/mr-colourings.ts'
import { anatomicalViewOrientation, fitted } from './eye.ts'
import { planesThroughMiddle, visiblePlanes, type ThreePlanes } from './three-planes.ts'

/** The tool that has the left button. */
export type PrimaryTool = 'rotate' | 'roll' | 'pan' | 'scalpel' | 'scissors' | 'arrow'

type CutPlane = {
  readonly axis: Side
  readonly origin: Vector3
  /** False while the plane is only shown as a frame, until the user drags it. */
  readonly isCutting: boolean
}

/** Two opposite corners, as shares of the volume's columns, rows and slices. */
export type CropBox = readonly [from: Vector3, to: Vector3]
export const WHOLE_BOX: CropBox = [[0, 0, 0], [1, 1, 1]]

export type VolumeScene = {
  readonly grid: VolumeGrid
  readonly isMr: boolean
  readonly isAngio: boolean
  /** The measured range of an MR volume; null for a CT, and until the measuring is done. */
  readonly range: MrIntensityRange | null
  /** The highest value in the volume. It is infinite until it is known. */
  readonly highest: number
  /** False where a CT has greys of its own, and in an MR volume. */
  readonly isHounsfield: boolean
  /** True once the first picture is on screen. */
  readonly isShown: boolean
  readonly areGraphicsLost: boolean
  readonly eye: ViewCamera
  readonly size: Size
  readonly isMoving: boolean
  readonly tool: PrimaryTool
  readonly boneThreshold: number
  readonly mr: MrTuning
  /** How fine the picture is drawn, in percent of the finest. */
  readonly quality: number
  readonly cutPlane: CutPlane
  readonly isSliceOnCut: boolean
  /** The freehand cuts, the oldest first. */
  readonly cuts: readonly Cut[]
  readonly isCropOn: boolean
  readonly cropBox: CropBox
  readonly planes: ThreePlanes
  /** The saved lesions, once the planning panel has asked for them. */
  readonly lesions: readonly VolumeResultRecord[]
  /** The ids of lesions that the user has hidden. */
  readonly hiddenLesions: readonly string[]
  /** True while the lesions are being built into the volume. */
  readonly isMarking: boolean
  /** How much of a freehand cut is done, or of bringing back what was cut, from 0 to 1; null while neither goes on. */
  readonly cutting: number | null
}

const NORMAL_QUALITY = 70
const LIGHT_QUALITY = 0

export type VolumeKind = Pick<VolumeScene, 'grid' | 'isMr' | 'isAngio'> & { readonly isLight: boolean }

export const startingCutPlane = (grid: VolumeGrid, axis: Side): CutPlane => ({ axis, origin: middleOf(grid), isCutting: false })

export function startingScene({ grid, isMr, isAngio, isLight }: VolumeKind): VolumeScene {
  const size = { width: 0, height: 0 }
  return {
    grid, isMr, isAngio, size, range: null, highest: Infinity, isHounsfield: !isMr, isShown: false, areGraphicsLost: false, isMoving: false, tool: 'rotate', cutting: null,
    eye: fitted(grid, anatomicalViewOrientation('A', grid), size),
    boneThreshold: MPR_3D_DEFAULT_BONE_THRESHOLD_HU,
    mr: startingMrTuning(isAngio),
    quality: isLight ? LIGHT_QUALITY : NORMAL_QUALITY,
    // From the front, a plane that faces the feet can be dragged up and down, and the cut is seen from above.
    cutPlane: startingCutPlane(grid, 'I'),
    isSliceOnCut: false, cuts: [], isCropOn: false, cropBox: WHOLE_BOX,
    planes: planesThroughMiddle(grid),
    lesions: [], hiddenLesions: [], isMarking: false,
  }
}

/** All that the 3-D window shows, and how. It is null while there is no volume. */
export const volumeScene = createStore<{ readonly scene: VolumeScene | null }>(() => ({ scene: null }))

export const sceneNow = (): VolumeScene | null => volumeScene.getState().scene

export function changeScene(change: Partial<VolumeScene> | ((scene: VolumeScene) => Partial<VolumeScene>)): void {
  const scene = sceneNow()
  if (scene) volumeScene.setState({ scene: { ...scene, ...(typeof change === 'function' ? change(scene) : change) } })
}

export function colouringOf({ range, boneThreshold, isAngio, mr }: Pick<VolumeScene, 'range' | 'boneThreshold' | 'isAngio' | 'mr'>): Colouring {
  if (!range) return mr.projection === 'mip' ? CT_MIP_COLOURING : buildBoneVrPreset(boneThreshold)
  if (mr.projection === 'mip') return buildMrMipPreset(range, mr)
  return isAngio ? buildMrVesselPreset(range, mr) : buildMrSurfacePreset(range, mr)
}

export function cutPlaneOf({ cutPlane: { axis, origin }, grid }: Pick<VolumeScene, 'cutPlane' | 'grid'>): Plane {
  return { origin, normal: anatomicalViewOrientation(axis, grid).normal }
}

/** The crop box goes before the plane, which cuts only while the box is off. */
const isPlaneCutting = ({ cutPlane, isCropOn }: Pick<VolumeScene, 'cutPlane' | 'isCropOn'>): boolean => cutPlane.isCutting && !isCropOn

/** Moves the image of a cut half a voxel out of the volume, which would otherwise hide it. */
function beside({ origin, normal }: Plane, { spacing }: VolumeGrid): Plane {
  return { normal, origin: along(origin, [-Math.min(...spacing) / 2, normal]) }
}

export function toDraw(scene: VolumeScene): Scene {
  const { eye, size, isMoving, grid, range, mr, planes, quality, isSliceOnCut, isCropOn, cropBox } = scene
  const isPlaneOn = isPlaneCutting(scene)
  const plane = cutPlaneOf(scene)
  const isCloud = mr.appearance === 'cloud'
  const arePlanesOn = planes.isOn && !isCloud
  const colouring = colouringOf(scene)
  return {
    eye, ...size, isMoving, colouring,
    isVolumeShown: !arePlanesOn || planes.showVolume,
    isMip: mr.projection === 'mip',
    box: isCropOn ? cropBox : WHOLE_BOX,
    ...(isPlaneOn && { cutPlane: plane }),
    slices: range ? [...(arePlanesOn ? visiblePlanes(planes, grid) : []), ...(isPlaneOn && isSliceOnCut ? [beside(plane, grid)] : [])] : [],
    greys: range ? mrSliceGreys(range) : [0, 1],
    isCutFaceGrey: range !== null && isSliceOnCut,
    lesionColours: scene.lesions.map(({ id, color }) => (scene.hiddenLesions.includes(id) ? null : colourParts(color))),
    quality: quality / 100,
  }
}
