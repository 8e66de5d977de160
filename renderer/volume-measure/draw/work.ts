import type { Change } from '../../../workers/lesions/drawing/spans.ts'
import type { ImageUid } from '../../lesions/index.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'
import type { Shape } from './lesion-shapes.ts'
import type { Place } from './place.ts'

/**
 * Something that is being drawn on an image. Usually it ends when the button is released, but some kinds take several
 * clicks.
 */
export type Work = {
  readonly uid: ImageUid
  /**
   * Gets the places that the pointer has passed since the last call. They may lie on another image if the user has
   * scrolled.
   */
  move(places: readonly Place[], change: Change): void
  /**
   * Called when the button is released. `isClick` is true if the pointer has not moved. Answers true if the work is
   * done.
   */
  release(change: Change, isClick: boolean): boolean
  /**
   * Called for a further press on the same image. Answers true if the work is done. Work without this method is
   * finished by its first release.
   */
  press?(place: Place, time: number): boolean
  /** Shows the image on which the work waits, or answers false if that has only begun and may be given up. */
  leadBack?(): boolean
  /** Takes back the latest part. Answers false if nothing is left. */
  undo(): boolean
  /** The shapes to show that are not part of the lesion yet. */
  draft?(change: Change): readonly Shape[]
}

/** The lesion that is being drawn. */
export type Target = { readonly cell: MeasuredCell; readonly lesionId: string; readonly color: string }
