import type { Change } from '../../../workers/lesions/drawing/spans.ts'
import type { ImageUid } from '../../lesions/index.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'
import type { Shape } from './lesion-shapes.ts'
import type { Place } from './place.ts'

/** What the hand has begun on an image. Most of it ends when the button is let go; some takes several clicks. */
export type Work = {
  readonly uid: ImageUid
  /** Where the hand has been since, on whichever image is on screen by now. */
  move(places: readonly Place[], change: Change): void
  /** `isClick`: the hand was still. Answers whether that was all. */
  release(change: Change, isClick: boolean): boolean
  /** The next click on the same image; answers whether it was the last. Work without it ends with its first one. */
  press?(place: Place, time: number): boolean
  /** Takes the latest of it back; answers whether something is left of it. */
  undo(): boolean
  /** What is not part of the drawing yet. */
  draft?(change: Change): readonly Shape[]
}

/** The lesion that is worked on. */
export type Target = { readonly cell: MeasuredCell; readonly lesionId: string; readonly color: string }
