/**
 * What is drawn and known of a lesion. None of these values is ever changed in place: a change makes a new value that
 * shares the unchanged parts. So undo, saving and views only compare references to find out whether something has
 * changed.
 */
import type { Point2, VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import type { Region } from '../../workers/lesions/region.ts'
import type { Growth, Wizard } from './wizard.ts'

export type Method = VolumeResultRecord['method']

/** The SOP Instance UID of an image. Indices would not do, since they change while a series is still being scanned. */
export type ImageUid = string

/** A line drawn on an image. Coordinates are in pixels, and (0.5, 0.5) is the centre of the first one. */
export type Line = { readonly image: ImageUid; readonly from: Point2; readonly to: Point2 }

/** All that is drawn of a lesion. Undo always restores the whole of it. */
export type LesionDrawing = {
  readonly regions: ReadonlyMap<ImageUid, Region>
  /**
   * The outlines drawn before the semi-automatic method first ran. Running it again keeps these, and what was saved slice by slice since, and
   * replaces the others.
   */
  readonly kept?: ReadonlyMap<ImageUid, Region>
  /**
   * The images on which the lesion has grown. What is missing there now was rubbed out, and is not filled in between the outlines on both
   * sides.
   */
  readonly grownOn?: ReadonlySet<ImageUid> | undefined
  /** The settings by which the lesion has grown. The user may have moved the sliders since. */
  readonly grownBy?: Growth
  /** `a` is the longest diameter, and `b` the one at right angles to it. */
  readonly lines: { readonly a?: Line; readonly b?: Line }
  /** The first and the last image of the lesion. The user may mark them in either order. */
  readonly marks: { readonly first?: ImageUid; readonly last?: ImageUid }
  /**
   * The date of the version that was last taken over from another window or cell, if any. Undo can bring back drawings from
   * before, and these lack what was added there.
   */
  readonly follows?: string | undefined
}

export const NOTHING_DRAWN: LesionDrawing = { regions: new Map(), lines: {}, marks: {} }

/** What is kept of a saved lesion that has grown. Its file does not tell which outlines were drawn by hand. */
export const NOT_KNOWN: ReadonlyMap<ImageUid, Region> = new Map()

export type Lesion = {
  /** Begins with the id of the viewport and a colon. The rest makes it unique. */
  readonly id: string
  /** The id under which the lesion is saved in the study's file. It is fixed from the start. */
  readonly recordId: string
  /** The number in the default name. */
  readonly n: number
  readonly color: string
  /** Whether the user has hidden the lesion on the image. Whatever he does with it next shows it again. */
  readonly isHidden?: boolean
  /** The method whose controls the panel shows, or null while the user chooses one. */
  readonly method: Method | null
  /** The method chosen last. It stays when the user goes back to the choice of methods. */
  readonly kind: Method | null
  readonly drawing: LesionDrawing
  /** True if slices between two outlined ones count as well. Their areas are estimated. */
  readonly interpolates: boolean
  /** How far the user has come in the semi-automatic method, or null before its first step. */
  readonly wizard: Wizard | null
  /** The saved record, and the drawing at the time when it was saved or opened. Null if the lesion is not saved. */
  readonly saved: SavedLesion | null
  /**
   * The saved lesion that was here until the user deleted its drawing or drew another lesion instead, which must not replace it. It
   * is `saved` again as soon as something is drawn in its place.
   */
  readonly former?: SavedLesion | undefined
}

type SavedLesion = { readonly record: VolumeResultRecord; readonly drawing: LesionDrawing }

export const isEmpty = ({ regions, lines, marks }: LesionDrawing): boolean =>
  regions.size === 0 && !lines.a && !lines.b && !marks.first && !marks.last

/**
 * The method by which a lesion counts as measured. With outlines it is one of the two methods that make these,
 * otherwise that of the diameters.
 */
export function methodOf({ drawing, kind }: Pick<Lesion, 'drawing' | 'kind'>): Method {
  if (drawing.regions.size > 0) return kind === 'auto' ? 'auto' : 'slice'
  return isEmpty(drawing) ? (kind ?? 'abc') : 'abc'
}
