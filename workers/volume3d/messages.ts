/**
 * The messages between the page and the thread that draws the volume. Places are in mm of the patient, and directions
 * have the length 1.
 */
import type { ViewCamera } from '#shared/geometry/view-camera.ts'
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { Voxels } from '#shared/images/voxel-type.ts'
import type { LesionSlice } from '../lesions/body/body.ts'
import type { MrIntensityRange } from './mr-range.ts'

export type Plane = { readonly origin: Vector3; readonly normal: Vector3 }

/**
 * Gives each value a colour and an opacity. Values between two points are blended; points stand in rising order. The
 * opacities are those of tissue 1 mm thick.
 */
export type Colouring = {
  readonly opacity: readonly (readonly [value: number, opacity: number])[]
  readonly colours: readonly (readonly [value: number, red: number, green: number, blue: number])[]
  readonly light: { readonly ambient: number; readonly diffuse: number; readonly specular: number; readonly specularPower: number } | null
  /**
   * Reduces the opacity where values change little. Each pair says which share of the opacity is left where values
   * change by so much in 1 mm.
   */
  readonly steepness?: readonly [readonly [change: number, share: number], readonly [change: number, share: number]]
}

export type Scene = {
  readonly eye: ViewCamera
  /** Pixels of the screen. */
  readonly width: number
  readonly height: number
  /** True during a drag: pictures must then come quickly rather than be fine. */
  readonly isMoving: boolean
  readonly isVolumeShown: boolean
  readonly isMip: boolean
  readonly colouring: Colouring
  /** Two opposite corners of the crop box, as shares of the volume's columns, rows and slices. */
  readonly box: readonly [from: Vector3, to: Vector3]
  /** Only the part of the volume to which the normal points is seen. */
  readonly cutPlane?: Plane
  /** Planes on which the volume is shown as an image. */
  readonly slices: readonly Plane[]
  /** The values shown black and white in images and on grey cut faces. */
  readonly greys: readonly [black: number, white: number]
  /** Faces that were laid open by a freehand cut then show the image there. */
  readonly isCutFaceGrey: boolean
  /** In the order of the last `lesions` message, each part from 0 to 255; null hides the lesion. */
  readonly lesionColours: readonly (Vector3 | null)[]
  /** From 0 to 1; a higher quality takes longer to draw. */
  readonly quality: number
}

export type Outline = readonly (readonly [x: number, y: number])[]

/** Everything that is seen inside the outline is cut away. All else tells on which view of which volume it was drawn. */
export type Cut = {
  readonly outline: Outline
  readonly eye: ViewCamera
  readonly width: number
  readonly height: number
  readonly grid: VolumeGrid
}

export type Question =
  /** What does the user mean who points at the line of sight through this point? */
  | { readonly about: 'aim'; readonly point: Vector3 }
  /** At which of these points does one see something else, which lies in front of them or was laid open by a cut? */
  | { readonly about: 'hidden'; readonly points: readonly Vector3[] }
  /** Would the cut take away anything with a value above this one? */
  | { readonly about: 'cut'; readonly cut: Cut; readonly above: number }

export type Answers = {
  readonly aim: Vector3 | undefined
  readonly hidden: readonly boolean[]
  readonly cut: boolean
}

export type ToPainter =
  /** The page has the voxels no longer: their memory goes over to the thread, which changes them. */
  | {
      readonly type: 'begin'; readonly grid: VolumeGrid; readonly voxels: Voxels; readonly isMr: boolean; readonly isAngio: boolean
      /** Whether white stands for the lowest values. */
      readonly isInverted: boolean
    }
  | { readonly type: 'scene'; readonly scene: Scene }
  /** Replaces all freehand cuts. What none of these takes away comes back. */
  | { readonly type: 'cuts'; readonly cuts: readonly Cut[] }
  /** Replaces all lesions. Each is given by what it covers of the slices of the volume. */
  | { readonly type: 'lesions'; readonly lesions: readonly (readonly LesionSlice[])[] }
  | { readonly type: 'ask'; readonly id: number; readonly question: Question }

export type FromPainter =
  /** `range` is measured in MR volumes and null for all others. `highest` is the highest value in the volume. */
  | { readonly type: 'ready'; readonly range: MrIntensityRange | null; readonly highest: number; readonly isHounsfield: boolean }
  | { readonly type: 'picture'; readonly picture: ImageBitmap; readonly scene: Scene; readonly isFinal: boolean }
  /** How much of the finest picture of the scene is drawn. */
  | { readonly type: 'refining'; readonly share: number }
  /** The share of a change of the cuts that is done; null once it has ended. */
  | { readonly type: 'cutting'; readonly share: number | null }
  /** The lesions of the last `lesions` message can be seen. */
  | { readonly type: 'marked' }
  | { readonly type: 'answer'; readonly id: number; readonly answer: Answers[keyof Answers] }
  | { readonly type: 'graphics'; readonly areLost: boolean }
  | { readonly type: 'failed'; readonly error: unknown }
