/** What the page and the thread that draws a volume tell each other. Places in mm of the patient, directions of length 1. */
import type { ViewCamera } from '#shared/geometry/view-camera.ts'
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { Voxels } from '#shared/images/voxel-type.ts'
import type { MrIntensityRange } from './mr-range.ts'

export type Plane = { readonly origin: Vector3; readonly normal: Vector3 }

/** What each value looks like. Points in rising order; opacities are those of 1 mm of tissue. */
export type Look = {
  readonly opacity: readonly (readonly [value: number, opacity: number])[]
  readonly colours: readonly (readonly [value: number, red: number, green: number, blue: number])[]
  readonly light: { readonly ambient: number; readonly diffuse: number; readonly specular: number; readonly specularPower: number } | null
  /** How much of the opacity is left where values change so much in 1 mm. */
  readonly steepness?: readonly [readonly [change: number, share: number], readonly [change: number, share: number]]
}

export type Scene = {
  readonly eye: ViewCamera
  /** In px of the screen. */
  readonly width: number
  readonly height: number
  /** Another one follows at once: the picture has to be quick, not fine. */
  readonly isMoving: boolean
  readonly isVolumeShown: boolean
  readonly isMip: boolean
  readonly look: Look
  /** What is seen of the volume, as shares of its columns, rows and slices. */
  readonly box: readonly [from: Vector3, to: Vector3]
  /** Only what lies on the side of its normal is seen. */
  readonly cutPlane?: Plane
  /** Images laid through the volume. */
  readonly slices: readonly Plane[]
  /** Of the images, and of what cuts have laid open. */
  readonly greys: readonly [black: number, white: number]
  /** What cuts have laid open is shown as an image. */
  readonly isCutFaceGrey: boolean
  /** In the order in which they were sent, from 0 to 255; nothing for one that is not shown. */
  readonly lesionColours: readonly (Vector3 | null)[]
  /** From 0 to 1. */
  readonly quality: number
}

export type Outline = readonly (readonly [x: number, y: number])[]

/** On the slices of the volume, in columns and rows; voxels reach from one whole number to the next. */
export type LesionOutlines = readonly { readonly slice: number; readonly polygons: readonly Outline[] }[]

export type ToPainter =
  | { readonly type: 'begin'; readonly grid: VolumeGrid; readonly isMr: boolean; readonly isAngio: boolean }
  /** One after the other. */
  | { readonly type: 'slice'; readonly voxels: Voxels }
  | { readonly type: 'scene'; readonly scene: Scene }
  /** Removes what lies behind the outline, which is drawn on a view of this size. */
  | { readonly type: 'cut'; readonly outline: Outline; readonly eye: ViewCamera; readonly width: number; readonly height: number }
  | { readonly type: 'uncut' }
  /** In place of those before. */
  | { readonly type: 'lesions'; readonly lesions: readonly LesionOutlines[] }
  /** What is seen on the line of sight through the point? */
  | { readonly type: 'pick'; readonly id: number; readonly point: Vector3 }

export type FromPainter =
  | { readonly type: 'preparing'; readonly share: number }
  /** Of an MR volume, which values mean something. */
  | { readonly type: 'ready'; readonly range: MrIntensityRange | null }
  | { readonly type: 'picture'; readonly picture: ImageBitmap; readonly scene: Scene; readonly isFinal: boolean }
  /** Nothing once it is done. */
  | { readonly type: 'cutting'; readonly share: number | null }
  /** The lesions that came last are there. */
  | { readonly type: 'marked' }
  | { readonly type: 'picked'; readonly id: number; readonly point: Vector3 | undefined }
  | { readonly type: 'graphics'; readonly areLost: boolean }
  | { readonly type: 'failed'; readonly error: unknown }
