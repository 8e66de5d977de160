/**
 * Decides how a cell loads its series. `advanceLoad` takes the state and an event, and answers the next state and the steps to
 * take. It does nothing itself, so that all cases can be tested.
 */
import { isSourceChanged } from '#shared/errors/source-changed.ts'
import { frameIndexOf, slicesToTry, type ImageId } from '../../imaging/index.ts'
import type { FrameOutcome } from './read-frame.ts'
import type { StackFrame } from './stack-frames.ts'

export type SeriesLoad = {
  readonly phase: 'idle' | 'loading' | 'ready' | 'error'
  /** Each load of the cell has a number. Events with the number of an earlier load are ignored. */
  readonly number: number
  /** All frames of the series, in the order in which the cell shows them. */
  readonly frames: readonly StackFrame[]
  /** Images that cannot be shown. They keep their numbers, and scrolling skips them. */
  readonly broken: ReadonlySet<ImageId>
  /** Images whose files could not be read while the first image was sought. It may be possible later. */
  readonly refused: ReadonlySet<ImageId>
  /**
   * The image to which the cell was led, until the user goes to another one. It is named and not counted, since a scan may put
   * other images before it. It may not be listed yet.
   */
  readonly wish?: ImageId
  /** The image that was read first, or is to be. It is painted while the viewport is still being made. */
  readonly first?: ImageId | undefined
  /** Whether the user has done something in the cell, or has led it to an image. Until then it goes on to the first slice. */
  readonly isTouched: boolean
  /** Whether the scan has put no images into the series for a while. Otherwise the cell would show one first slice after the other. */
  readonly isAtRest: boolean
  /** The error of the first frame that failed. It is the one that the user is told. */
  readonly failure?: unknown
}

export const NOTHING_LOADED: SeriesLoad = { phase: 'idle', number: 0, frames: [], broken: new Set(), refused: new Set(), isTouched: false, isAtRest: false }

export type LoadEvent =
  /**
   * The cell has come on screen, or must load its series again because its viewport was lost or showed another plane. `imageId` is
   * the image that it had before.
   */
  | { readonly type: 'begin'; readonly frames: readonly StackFrame[]; readonly imageId: ImageId | undefined }
  | { readonly type: 'end' }
  | { readonly type: 'prepared'; readonly number: number }
  | { readonly type: 'read'; readonly number: number; readonly frame: StackFrame; readonly outcome: FrameOutcome }
  /** The viewport has the first image. */
  | { readonly type: 'opened'; readonly number: number }
  | { readonly type: 'failed'; readonly number: number; readonly error: unknown }
  /** A frame that could not be shown can be shown now. */
  | { readonly type: 'mended'; readonly number: number; readonly frame: StackFrame }
  /** The list of images has changed. `aimed` is the image that is on screen, or that the user has asked for last. */
  | { readonly type: 'changed'; readonly frames: readonly StackFrame[]; readonly aimed: ImageId | undefined }
  /** The list has not changed for a while, or can no longer change. */
  | { readonly type: 'rested'; readonly aimed: ImageId | undefined }
  | { readonly type: 'touched' }
  /** The cell has heard of all that the user did until the frame was read. */
  | { readonly type: 'heard'; readonly number: number; readonly frame: StackFrame }
  | { readonly type: 'asked'; readonly imageId: ImageId }
  /** Another image has come on screen. If the viewport aims at another one than the cell was led to, the user has gone on. */
  | { readonly type: 'moved'; readonly aimed: ImageId | undefined }

export type LoadStep =
  /** Waits until the cell has a size on screen. */
  | { readonly do: 'prepare' }
  /** Reads a frame to which the cell is to go once it is there. */
  | { readonly do: 'read'; readonly frame: StackFrame; readonly isPatient: boolean }
  | { readonly do: 'open'; readonly frame: StackFrame }
  /** Waits for the next frame of the display. The browser keeps turns of the wheel back until then. */
  | { readonly do: 'hear'; readonly frame: StackFrame }
  /** Tells the cell that its first image is there. */
  | { readonly do: 'welcome' }
  | { readonly do: 'giveUp'; readonly error: unknown }
  | { readonly do: 'replaceImages' }
  | { readonly do: 'show'; readonly imageId: ImageId }
  /** Tells the cell that its slice may have another number now. */
  | { readonly do: 'tellPosition' }
  /** Tells the cell how many images cannot be shown by now. */
  | { readonly do: 'countFailed' }
  /** Loads the rest of the images, beginning with those next to the one on screen. */
  | { readonly do: 'fill' }

type Decision = { readonly load: SeriesLoad; readonly steps: readonly LoadStep[] }

export function advanceLoad(load: SeriesLoad, event: LoadEvent): Decision {
  const stay: Decision = { load, steps: [] }
  if ('number' in event && event.number !== load.number) return stay
  switch (event.type) {
    case 'begin':
      return begin(load, event.frames, load.isTouched ? event.imageId : undefined)
    case 'end':
      return { load: { ...NOTHING_LOADED, number: load.number + 1, wish: load.wish, isTouched: load.isTouched }, steps: [] }
    case 'prepared':
      return findFirst(load)
    case 'read':
      return noteRead(load, event.frame, event.outcome)
    case 'opened': {
      const opened: SeriesLoad = { ...load, phase: 'ready', refused: new Set(), failure: undefined }
      // More images may have been found since the load began, and others may have turned out to be unreadable.
      const goal = load.wish === undefined ? undefined : startOf(load)
      return { load: opened, steps: [{ do: 'welcome' }, ...lead(goal), ...goOn(opened, load.first), { do: 'fill' }] }
    }
    case 'failed':
      return { load: { ...load, phase: 'error', failure: event.error }, steps: [{ do: 'giveUp', error: event.error }] }
    case 'mended':
      return mend(load, event.frame)
    case 'changed':
      // A disc lists its images before their headers are read, which tell where they lie in the patient.
      return isSame(load.frames, event.frames) ? { load: { ...load, frames: event.frames }, steps: [] } : change(load, event)
    case 'rested': {
      const rested = { ...load, isAtRest: true }
      return { load: rested, steps: goOn(rested, event.aimed) }
    }
    case 'touched':
      // Who presses twice to open a series hits its cell with the second press, before there is anything to see.
      if (!load.first && (load.phase === 'loading' || load.phase === 'error')) return stay
      return { load: { ...load, isTouched: true }, steps: [] }
    case 'heard':
      return isGoal(load, event.frame) ? { load, steps: lead(event.frame) } : stay
    case 'asked': {
      const isThere = load.phase === 'ready' && indexOf(load, event.imageId) >= 0
      return { load: { ...load, wish: event.imageId, isTouched: true }, steps: isThere ? [{ do: 'show', imageId: event.imageId }] : [] }
    }
    case 'moved':
      if (load.phase !== 'ready') return stay
      return { load: load.wish === event.aimed ? load : { ...load, wish: undefined }, steps: [{ do: 'fill' }] }
  }
}

function begin({ number, wish, isTouched }: SeriesLoad, frames: readonly StackFrame[], first?: ImageId): Decision {
  const load: SeriesLoad = { ...NOTHING_LOADED, number: number + 1, frames, wish, first, isTouched }
  return frames.length > 0 ? { load: { ...load, phase: 'loading' }, steps: [{ do: 'prepare' }] } : { load, steps: [] }
}

/** If this many files have been replaced by others, the whole source has been exchanged, and the other files are not tried. */
const CHANGED_FILES_TRIED = 3

const isLost = ({ broken, refused }: SeriesLoad, { imageId }: StackFrame) => broken.has(imageId) || refused.has(imageId)

/** How many images of the series cannot be shown, as far as they have been tried. */
export const countLost = (load: SeriesLoad): number => load.frames.filter((frame) => isLost(load, frame)).length

const indexOf = ({ frames }: SeriesLoad, wanted: ImageId | undefined): number => frames.findIndex(({ imageId }) => imageId === wanted)

/** The frame with this index or, if it cannot be shown, the nearest one that can. */
function nearestShowable(load: SeriesLoad, index: number): StackFrame | undefined {
  const { frames } = load
  return slicesToTry(-1, index, frames.length).map((each) => frames[each]!).find((frame) => !isLost(load, frame))
}

/** The frame with which the cell begins: the one to which it was led, the one that it had before, or the first. */
const startOf = (load: SeriesLoad) => nearestShowable(load, Math.max(0, indexOf(load, load.wish ?? load.first)))

/** The first slice, if the cell is to go on to it by itself. */
const goalOf = (load: SeriesLoad) => (load.phase === 'ready' && !load.isTouched && load.isAtRest ? nearestShowable(load, 0) : undefined)

const isGoal = (load: SeriesLoad, { imageId }: StackFrame) => goalOf(load)?.imageId === imageId

/** The goal is shown only once it has been read, so that whoever scrolls before that goes on from the image on screen. */
function goOn(load: SeriesLoad, shown?: ImageId): readonly LoadStep[] {
  const frame = goalOf(load)
  return frame && frame.imageId !== shown ? [{ do: 'read', frame, isPatient: false }] : []
}

function findFirst(load: SeriesLoad): Decision {
  const frame = startOf(load)
  if (!frame) return { load: { ...load, phase: 'error' }, steps: [{ do: 'giveUp', error: load.failure }] }
  // A drive may need time to start, so the first file is asked for several times. With the others, missing files would take minutes.
  return { load, steps: [{ do: 'read', frame, isPatient: load.refused.size === 0 }] }
}

function noteRead(load: SeriesLoad, frame: StackFrame, outcome: FrameOutcome): Decision {
  const isFirst = load.phase === 'loading'
  if (outcome.ok && isFirst) return { load: { ...load, first: frame.imageId }, steps: [{ do: 'open', frame }] }
  if (outcome.ok) return { load, steps: isGoal(load, frame) ? [{ do: 'hear', frame }] : [] }
  const { filePath } = frame.instance
  const isElsewhere = isFirst && isSourceChanged(outcome.error) && load.refused.size >= CHANGED_FILES_TRIED
  const ofFile = () => load.frames.filter(({ instance }) => instance.filePath === filePath)
  // A header may claim thousands of frames that are not there. They are given up together, not one after the other.
  const behind = (count: number) => ofFile().filter(({ imageId }) => frameIndexOf(imageId) >= count)
  const lost = outcome.lost === 'frame' ? [frame] : isElsewhere ? load.frames : typeof outcome.lost === 'number' ? behind(outcome.lost) : ofFile()
  const kind = isFirst && outcome.lost === 'refused' ? 'refused' : 'broken'
  const without = { ...load, [kind]: new Set([...load[kind], ...lost.map(({ imageId }) => imageId)]) }
  return isFirst ? findFirst({ ...without, failure: load.failure ?? outcome.error }) : { load: without, steps: isGoal(load, frame) ? goOn(without) : [] }
}

/** Files that cannot be read may keep the next image away for long. Until it comes, the number is that of the image on screen. */
const lead = (frame: StackFrame | undefined): readonly LoadStep[] =>
  frame ? [{ do: 'show', imageId: frame.imageId }, { do: 'tellPosition' }] : [{ do: 'tellPosition' }]

/** The other frames of the file are tried again, too. */
function mend(load: SeriesLoad, { instance }: StackFrame): Decision {
  const ofFile = new Set(load.frames.filter((each) => each.instance.filePath === instance.filePath).map(({ imageId }) => imageId))
  const others = (lost: ReadonlySet<ImageId>) => new Set([...lost].filter((imageId) => !ofFile.has(imageId)))
  const mended = { ...load, broken: others(load.broken), refused: others(load.refused) }
  if (load.phase === 'error') return { load: { ...mended, phase: 'loading', failure: undefined }, steps: [{ do: 'prepare' }] }
  return { load: mended, steps: load.phase === 'ready' ? [{ do: 'fill' }, { do: 'countFailed' }] : [] }
}

function change(before: SeriesLoad, { frames, aimed }: Extract<LoadEvent, { type: 'changed' }>): Decision {
  const load = { ...before, frames, isAtRest: false }
  switch (load.phase) {
    case 'idle':
      return begin(load, frames)
    case 'loading':
      return { load, steps: [{ do: 'replaceImages' }] }
    case 'error': {
      const wasOutOfFiles = before.frames.every((frame) => isLost(before, frame))
      const goesOn = wasOutOfFiles && !frames.every((frame) => isLost(load, frame))
      return goesOn ? { load: { ...load, phase: 'loading' }, steps: [{ do: 'prepare' }] } : { load, steps: [] }
    }
    case 'ready': {
      // A cell that was led to an image goes there as soon as that is listed. All others stay with the image on screen.
      const goal = load.wish === undefined ? undefined : nearestShowable(load, indexOf(load, load.wish))
      return { load, steps: [{ do: 'replaceImages' }, ...lead(goal?.imageId === aimed ? undefined : goal), { do: 'fill' }] }
    }
  }
}

/** Whether the lists have the same images, whatever is known of them. */
export const isSame = (before: readonly StackFrame[], after: readonly StackFrame[]): boolean =>
  before.length === after.length && before.every(({ imageId }, index) => imageId === after[index]?.imageId)
