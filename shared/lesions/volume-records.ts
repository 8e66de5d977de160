/** The stored measurements of lesions. There is one file for each study, with coordinates in image pixels. */
export type Point2 = readonly [number, number]
export type Polygon = readonly Point2[]

export type BrushMaskRle = {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  /** The lengths of alternating runs of unset and set pixels. The first run is unset unless `startsWithOne` is true. */
  readonly runs: readonly number[]
  /** Mask pixels per image pixel, along one side. */
  readonly resolution?: 1 | 2 | 4 | 8
  readonly startsWithOne?: true
}

export type StoredOutline = {
  readonly sopInstanceUID: string
  readonly outer: Polygon
  readonly holes: readonly Polygon[]
  readonly brushMaskRle?: BrushMaskRle
}

export type VolumeResultRecord = {
  readonly id: string
  readonly name: string
  readonly color: string
  readonly method: 'abc' | 'slice' | 'auto'
  readonly createdAt: string
  readonly volumeCm3: number
  readonly seriesInstanceUID: string
  readonly seriesDescription: string
  readonly spacingMm: number
  readonly spacingGrade: 'good' | 'estimate' | 'rough'
  readonly uncertainty: { readonly innerShellCm3: number; readonly outerShellCm3: number } | null
  readonly diameters: { readonly majorMm: number; readonly minorMm: number; readonly heightMm: number } | null
  readonly abc?: { readonly aMm: number; readonly bMm: number; readonly heightMm: number }
  readonly abcSlices?: { readonly firstSop: string; readonly lastSop: string }
  readonly abcLines?: readonly {
    readonly axis: 'a' | 'b'
    readonly sopInstanceUID: string
    readonly p1: Point2
    readonly p2: Point2
  }[]
  readonly signal: { readonly mean: number; readonly min: number; readonly max: number; readonly unit: 'HU' | 'signal' } | null
  readonly voxelCount: number
  readonly outlines: readonly StoredOutline[]
  /** The images on which the lesion has grown. Where it was rubbed out, nothing is filled in. Older files lack it. */
  readonly grownOn?: readonly string[]
  readonly threshold?: {
    readonly seed: { readonly slice0: number; readonly x: number; readonly y: number } | null
    readonly seedValue: number | null
    readonly low: number
    readonly high: number
    readonly sliderMin: number
    readonly sliderMax: number
    readonly boxPx: { readonly x0: number; readonly y0: number; readonly x1: number; readonly y1: number } | null
  }
  /** Marks of the patient on whose images the lesion was measured. Older records have none. The host writes them. */
  readonly patient?: string
}

export type VolumeMeasurementsLoad = {
  readonly remember: boolean
  readonly results: readonly VolumeResultRecord[]
  readonly notice: null | 'missing' | 'corrupt' | 'old_schema' | 'newer'
}

/** Every save gives a lesion a new date. A new name does not. */
export type LesionVersion = Pick<VolumeResultRecord, 'id' | 'createdAt' | 'name'>

/** What a page takes to be in the study's file when it saves lesions. */
export type KnownFile = {
  readonly remember: boolean
  /** The versions that the page is about to replace. */
  readonly versions: readonly LesionVersion[]
}

export type VolumeStoreOp =
  /** With `known`, nothing is written if the file has changed in one of these points. */
  | { readonly type: 'upsertMany'; readonly records: readonly VolumeResultRecord[]; readonly known?: KnownFile }
  | { readonly type: 'remove'; readonly id: string }
  | { readonly type: 'rename'; readonly id: string; readonly name: string }
  | { readonly type: 'setRemember'; readonly remember: boolean }
  | { readonly type: 'forgetAll' }

export type VolumeStoreReply =
  | { readonly ok: true; readonly remember: boolean; readonly results: readonly VolumeResultRecord[] }
  | { readonly ok: false; readonly code: VolumeStoreError; readonly message?: string }
  /** Another window has changed the file, so that the page must read it again before it decides what to save. */
  | { readonly ok: false; readonly code: 'changed' }

/** What has changed among the lesions that are not saved yet: copies to keep, and the ids of those that need none any more. */
export type UnsavedChange = { readonly kept: readonly VolumeResultRecord[]; readonly ended: readonly string[] }

export type VolumeStoreError = 'invalid' | 'too_large' | 'newer' | 'write_failed'
