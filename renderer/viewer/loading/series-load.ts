/**
 * How a cell comes to show its series, as decisions: the state and what has happened in, the next state and what to do
 * out. `series-loader.ts` carries it out.
 */
import { isSourceChanged } from '#shared/errors/source-changed.ts'
import { slicesToTry, type ImageId } from '../../imaging/index.ts'
import type { FrameOutcome } from './read-frame.ts'
import type { StackFrame } from './stack-frames.ts'

export type SeriesLoad = {
  readonly phase: 'idle' | 'loading' | 'ready' | 'error'
  /** Counts the loads of the cell: what an earlier one still brings no longer matters. */
  readonly number: number
  /** All of the series, in the order of the stack. */
  readonly frames: readonly StackFrame[]
  /** They cannot be shown. They keep their place, and scrolling passes over them. */
  readonly broken: ReadonlySet<ImageId>
  /** Their files were refused while the first image was looked for; a drive may give them later. */
  readonly refused: ReadonlySet<ImageId>
  /** 0-based slice that was asked for before the stack could show it. */
  readonly wish?: number
  /** Why the first frame that was tried cannot be shown. */
  readonly failure?: unknown
}

export const NOTHING_LOADED: SeriesLoad = { phase: 'idle', number: 0, frames: [], broken: new Set(), refused: new Set() }

export type LoadEvent =
  /** The cell has a place on screen, or its viewport was lost or shows something else. */
  | { readonly type: 'begin'; readonly frames: readonly StackFrame[]; readonly slice: number }
  | { readonly type: 'end' }
  | { readonly type: 'prepared'; readonly number: number }
  | { readonly type: 'read'; readonly number: number; readonly frame: StackFrame; readonly outcome: FrameOutcome }
  /** The first image is on the stack. */
  | { readonly type: 'opened'; readonly number: number }
  | { readonly type: 'failed'; readonly number: number; readonly error: unknown }
  /** A scan goes on, or headers have arrived. `aimed` is the slice that the user is at, or on the way to. */
  | { readonly type: 'changed'; readonly frames: readonly StackFrame[]; readonly aimed: number | undefined }
  | { readonly type: 'asked'; readonly slice: number }
  /** The user has gone to another slice without waiting. */
  | { readonly type: 'moved' }

export type LoadStep =
  /** The toolkit, and a size for the cell. */
  | { readonly do: 'prepare' }
  /** For the first image. */
  | { readonly do: 'read'; readonly frame: StackFrame; readonly isPatient: boolean }
  | { readonly do: 'open'; readonly frame: StackFrame }
  | { readonly do: 'welcome' }
  | { readonly do: 'giveUp'; readonly error: unknown }
  | { readonly do: 'replaceImages' }
  | { readonly do: 'show'; readonly slice: number }
  /** Of the image on screen, unless another slice is named whose image is on its way. */
  | { readonly do: 'tellPosition'; readonly slice?: number }
  /** The rest of the images, nearest first. */
  | { readonly do: 'fill' }

type Decision = { readonly load: SeriesLoad; readonly steps: readonly LoadStep[] }

export function advanceLoad(load: SeriesLoad, event: LoadEvent): Decision {
  const stay: Decision = { load, steps: [] }
  if ('number' in event && event.number !== load.number) return stay
  switch (event.type) {
    case 'begin':
      return begin(load, event.frames, load.wish ?? event.slice)
    case 'end':
      return { load: { ...NOTHING_LOADED, number: load.number + 1 }, steps: [] }
    case 'prepared':
      return findFirst(load)
    case 'read':
      return noteRead(load, event.frame, event.outcome)
    case 'opened': {
      const { load: opened, steps } = grantWish({ ...load, phase: 'ready' })
      return { load: { ...opened, refused: new Set(), failure: undefined }, steps: [{ do: 'welcome' }, ...steps, { do: 'fill' }] }
    }
    case 'failed':
      return { load: { ...load, phase: 'error', failure: event.error }, steps: [{ do: 'giveUp', error: event.error }] }
    case 'changed':
      return isSame(load.frames, event.frames) ? stay : change(load, event.frames, event.aimed)
    case 'asked': {
      const isThere = load.phase === 'ready' && event.slice < load.frames.length
      return { load: { ...load, wish: isThere ? undefined : event.slice }, steps: isThere ? [{ do: 'show', slice: event.slice }] : [] }
    }
    case 'moved':
      if (load.phase !== 'ready') return stay
      return { load: load.wish === undefined ? load : { ...load, wish: undefined }, steps: [{ do: 'fill' }] }
  }
}

function begin({ number }: SeriesLoad, frames: readonly StackFrame[], wish: number): Decision {
  const load: SeriesLoad = { ...NOTHING_LOADED, number: number + 1, frames, wish }
  return frames.length > 0 ? { load: { ...load, phase: 'loading' }, steps: [{ do: 'prepare' }] } : { load, steps: [] }
}

/** One file of a series may have been replaced by another. With more, another stick or folder lies there, which nobody wants read through. */
const CHANGED_FILES_TRIED = 3

const isLost = ({ broken, refused }: SeriesLoad, { imageId }: StackFrame) => broken.has(imageId) || refused.has(imageId)

/** The slice that was asked for; where it cannot be shown, the nearest that can. */
function placeFor(load: SeriesLoad, slice: number): number | undefined {
  const { frames } = load
  const places = slicesToTry(-1, Math.min(slice, frames.length - 1), frames.length)
  return places.find((place) => !isLost(load, frames[place]!))
}

function findFirst(load: SeriesLoad): Decision {
  const { frames, refused, wish = 0 } = load
  const place = placeFor(load, wish)
  if (place === undefined) return { load: { ...load, phase: 'error' }, steps: [{ do: 'giveUp', error: load.failure }] }
  // A drive may need time to start. Once it has had that, a folder of missing files must not take minutes.
  return { load, steps: [{ do: 'read', frame: frames[place]!, isPatient: refused.size === 0 }] }
}

function noteRead(load: SeriesLoad, frame: StackFrame, outcome: FrameOutcome): Decision {
  const isFirst = load.phase === 'loading'
  if (outcome.ok) return { load, steps: isFirst ? [{ do: 'open', frame }] : [] }
  const { filePath } = frame.instance
  const isElsewhere = isFirst && isSourceChanged(outcome.error) && load.refused.size >= CHANGED_FILES_TRIED
  const lost = outcome.lost === 'frame' ? [frame] : isElsewhere ? load.frames : load.frames.filter(({ instance }) => instance.filePath === filePath)
  const kind = isFirst && outcome.lost === 'refused' ? 'refused' : 'broken'
  const without = { ...load, [kind]: new Set([...load[kind], ...lost.map(({ imageId }) => imageId)]) }
  return isFirst ? findFirst({ ...without, failure: load.failure ?? outcome.error }) : { load: without, steps: [] }
}

/** A slice that the stack does not hold yet may still be found. */
function grantWish(load: SeriesLoad): Decision {
  const { wish, frames } = load
  const slice = wish === undefined || wish >= frames.length ? undefined : placeFor(load, wish)
  if (slice === undefined) return { load, steps: [{ do: 'tellPosition' }] }
  return { load: { ...load, wish: undefined }, steps: [{ do: 'tellPosition', slice }, { do: 'show', slice }] }
}

function change(before: SeriesLoad, frames: readonly StackFrame[], aimed: number | undefined): Decision {
  const load = { ...before, frames }
  switch (load.phase) {
    case 'idle':
      return begin(load, frames, load.wish ?? 0)
    case 'loading':
      return { load, steps: [{ do: 'replaceImages' }] }
    case 'error': {
      const wasOutOfFiles = before.frames.every((frame) => isLost(before, frame))
      const goesOn = wasOutOfFiles && !frames.every((frame) => isLost(load, frame))
      return goesOn ? { load: { ...load, phase: 'loading' }, steps: [{ do: 'prepare' }] } : { load, steps: [] }
    }
    case 'ready': {
      // The first slice stays the first, whichever image has taken its place; elsewhere the image stays.
      const isAtFirst = aimed !== undefined && aimed === placeFor(before, 0)
      const wished = grantWish({ ...load, wish: load.wish ?? (isAtFirst ? 0 : undefined) })
      return { load: wished.load, steps: [{ do: 'replaceImages' }, ...wished.steps, { do: 'fill' }] }
    }
  }
}

const isSame = (before: readonly StackFrame[], after: readonly StackFrame[]) =>
  before.length === after.length && before.every(({ imageId }, index) => imageId === after[index]?.imageId)
