/** All that decides what the window shows. It lives as long as the volume does. */
import { createStore } from 'zustand/vanilla'
import type { Side } from '#shared/geometry/body-planes.ts'
import { along, type Vector3 } from '#shared/geometry/vectors.ts'
import type { ViewCamera } from '#shared/geometry/view-camera.ts'
import { middleOf, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Size } from '#shared/geometry/view-place.ts'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { colourParts } from '../../ui/index.ts'
import type { Look, Plane, Scene } from '../../../workers/volume3d/messages.ts'
import type { MrIntensityRange } from '../../../workers/volume3d/mr-range.ts'
import { buildBoneVrPreset, MPR_3D_DEFAULT_BONE_THRESHOLD_HU } from '../looks/bone-look.ts'
import { CT_MIP_LOOK } from '../looks/ct-mip-look.ts'
import {
  buildMrMipPreset, buildMrSurfacePreset, buildMrVesselPreset, mrSliceGreys, startingMrTuning, type MrTuning,
} from '../looks/mr-looks.ts'
import { anatomicalViewOrientation, fitted } from './eye.ts'
import { placesOf, planesThroughMiddle, type ThreePlanes } from './three-planes.ts'

/** What the left button does. */
export type PrimaryTool = 'rotate' | 'roll' | 'pan' | 'scalpel' | 'scissors' | 'arrow'

type CutPlane = {
  readonly axis: Side
  readonly origin: Vector3
  /** Before, it is only shown where it would cut. */
  readonly isCutting: boolean
}

/** As shares of the volume's columns, rows and slices. */
export type CropBox = readonly [from: Vector3, to: Vector3]
export const WHOLE_BOX: CropBox = [[0, 0, 0], [1, 1, 1]]

export type VolumeScene = {
  readonly grid: VolumeGrid
  readonly isMr: boolean
  readonly isAngio: boolean
  /** Nothing for a CT, and until the volume has been measured. */
  readonly range: MrIntensityRange | null
  /** The first picture is there. */
  readonly isShown: boolean
  readonly areGraphicsLost: boolean
  readonly eye: ViewCamera
  readonly size: Size
  readonly isMoving: boolean
  readonly tool: PrimaryTool
  readonly boneThreshold: number
  readonly mr: MrTuning
  /** In percent. */
  readonly quality: number
  readonly cutPlane: CutPlane
  readonly isSliceOnCut: boolean
  readonly isCropOn: boolean
  readonly cropBox: CropBox
  readonly planes: ThreePlanes
  /** Those that were saved, once they have been asked for. */
  readonly lesions: readonly VolumeResultRecord[]
  /** By their ids. */
  readonly hiddenLesions: readonly string[]
  /** They are being made. */
  readonly isMarking: boolean
  /** How much of a freehand cut is done, from 0 to 1. */
  readonly cutting: number | null
}

const NORMAL_QUALITY = 70
const LIGHT_QUALITY = 0

export type VolumeKind = Pick<VolumeScene, 'grid' | 'isMr' | 'isAngio'> & { readonly isLight: boolean }

export const startingCutPlane = (grid: VolumeGrid, axis: Side): CutPlane => ({ axis, origin: middleOf(grid), isCutting: false })

export function startingScene({ grid, isMr, isAngio, isLight }: VolumeKind): VolumeScene {
  const size = { width: 0, height: 0 }
  return {
    grid, isMr, isAngio, size, range: null, isShown: false, areGraphicsLost: false, isMoving: false, tool: 'rotate', cutting: null,
    eye: fitted(grid, anatomicalViewOrientation('A', grid), size),
    boneThreshold: MPR_3D_DEFAULT_BONE_THRESHOLD_HU,
    mr: startingMrTuning(isAngio),
    quality: isLight ? LIGHT_QUALITY : NORMAL_QUALITY,
    // From the front it moves with the hand, and what it lays open is seen from above.
    cutPlane: startingCutPlane(grid, 'I'),
    isSliceOnCut: false, isCropOn: false, cropBox: WHOLE_BOX,
    planes: planesThroughMiddle(grid),
    lesions: [], hiddenLesions: [], isMarking: false,
  }
}

/** Null while no volume is shown. */
export const volumeScene = createStore<{ readonly scene: VolumeScene | null }>(() => ({ scene: null }))

export const sceneNow = (): VolumeScene | null => volumeScene.getState().scene

export function changeScene(change: Partial<VolumeScene> | ((scene: VolumeScene) => Partial<VolumeScene>)): void {
  const scene = sceneNow()
  if (scene) volumeScene.setState({ scene: { ...scene, ...(typeof change === 'function' ? change(scene) : change) } })
}

function lookOf({ range, boneThreshold, isAngio, mr }: VolumeScene): Look {
  if (!range) return mr.projection === 'mip' ? CT_MIP_LOOK : buildBoneVrPreset(boneThreshold)
  if (mr.projection === 'mip') return buildMrMipPreset(range, mr)
  return isAngio ? buildMrVesselPreset(range, mr) : buildMrSurfacePreset(range, mr)
}

export function cutPlaneOf({ cutPlane: { axis, origin }, grid }: Pick<VolumeScene, 'cutPlane' | 'grid'>): Plane {
  return { origin, normal: anatomicalViewOrientation(axis, grid).normal }
}

/** The box and the plane take turns: the plane waits while the box is on. */
const isPlaneCutting = ({ cutPlane, isCropOn }: Pick<VolumeScene, 'cutPlane' | 'isCropOn'>): boolean => cutPlane.isCutting && !isCropOn

/** Where the image on a cut lies: just outside of what is left, or it would be hidden by it. */
function beside({ origin, normal }: Plane, { spacing }: VolumeGrid): Plane {
  return { normal, origin: along(origin, [-Math.min(...spacing) / 2, normal]) }
}

export function toDraw(scene: VolumeScene): Scene {
  const { eye, size, isMoving, grid, range, mr, planes, quality, isSliceOnCut, isCropOn, cropBox } = scene
  const isPlaneOn = isPlaneCutting(scene)
  const plane = cutPlaneOf(scene)
  const isCloud = mr.appearance === 'cloud'
  const arePlanesOn = planes.isOn && !isCloud
  const look = lookOf(scene)
  return {
    eye, ...size, isMoving, look,
    isVolumeShown: !arePlanesOn || planes.showVolume,
    isMip: mr.projection === 'mip',
    box: isCropOn ? cropBox : WHOLE_BOX,
    ...(isPlaneOn && { cutPlane: plane }),
    slices: range ? [...(arePlanesOn ? placesOf(planes, grid) : []), ...(isPlaneOn && isSliceOnCut ? [beside(plane, grid)] : [])] : [],
    greys: range ? mrSliceGreys(range) : [0, 1],
    isCutFaceGrey: range !== null && isSliceOnCut,
    lesionColours: scene.lesions.map(({ id, color }) => (scene.hiddenLesions.includes(id) ? null : colourParts(color))),
    quality: quality / 100,
  }
}
