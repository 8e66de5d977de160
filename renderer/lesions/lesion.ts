/**
 * What is measured in one cell. These are values: each change makes new ones and shares what stays, so that undo,
 * saving and every view can tell by identity whether something changed.
 */
import type { Point2, VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import type { Region } from '../../workers/lesions/region.ts'
import type { Wizard } from './wizard.ts'

export type Method = VolumeResultRecord['method']

/** SOP Instance UID. Places in the stack change while a series is scanned. */
export type ImageUid = string

/** From end to end, in pixels of its image; the centre of the first pixel is (0.5, 0.5). */
export type Line = { readonly image: ImageUid; readonly from: Point2; readonly to: Point2 }

/** All that is drawn of a lesion. Undo brings it back as a whole. */
export type LesionDrawing = {
  readonly regions: ReadonlyMap<ImageUid, Region>
  /** Those from before the lesion first grew by itself. Growing again replaces all others. */
  readonly kept?: ReadonlyMap<ImageUid, Region>
  /** The longest diameter and the one across it. */
  readonly lines: { readonly a?: Line; readonly b?: Line }
  /** Where it begins and ends, in whichever order they were marked. */
  readonly marks: { readonly first?: ImageUid; readonly last?: ImageUid }
}

export const NOTHING_DRAWN: LesionDrawing = { regions: new Map(), lines: {}, marks: {} }

export type Lesion = {
  /** The viewport's id, ':', and what makes it the only one. */
  readonly id: string
  /** Of its record in the study's file, also before there is one. */
  readonly recordId: string
  /** For its name until it has one. */
  readonly n: number
  readonly color: string
  /** Whose controls are shown; null while the methods are. */
  readonly method: Method | null
  /** The last one chosen. */
  readonly kind: Method | null
  readonly drawing: LesionDrawing
  /** Of the semi-automatic method, once it has begun. */
  readonly wizard: Wizard | null
  /** The record that the study's file holds of it, and what was drawn when it was written or read. */
  readonly saved: { readonly record: VolumeResultRecord; readonly drawing: LesionDrawing } | null
}
