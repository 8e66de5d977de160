/** The lengths that the user measures on the strips, one on each, and their undo history. */
import { createStore } from 'zustand/vanilla'
import type { StripPoint } from '../reformat/layout.ts'
import { curve, redoLine, undoLine } from './centerline.ts'
import { viewSettings } from './view-settings.ts'

export type StripView = 'coronal' | 'sagittal'

/** A length that was only begun has a single point. */
type Ends = Readonly<Partial<Record<StripView, readonly StripPoint[]>>>

type Lengths = { readonly ends: Ends; readonly undo: readonly Ends[]; readonly redo: readonly Ends[] }

export const lengths = createStore<Lengths>(() => ({ ends: {}, undo: [], redo: [] }))

/** Sets the second point of a length that was begun on the strip, or begins a new one in place of that before. */
export function addEnd(view: StripView, point: StripPoint): void {
  const { ends, undo } = lengths.getState()
  const [from, to] = ends[view] ?? []
  lengths.setState({ ends: { ...ends, [view]: from && !to ? [from, point] : [point] }, undo: [...undo, ends], redo: [] })
}

/** Moves the second point of a length with the hand that has just pressed. Undo takes it back together with that press. */
export function moveEnd(view: StripView, point: StripPoint): void {
  const { ends } = lengths.getState()
  const [from] = ends[view] ?? []
  if (from) lengths.setState({ ends: { ...ends, [view]: [from, point] } })
}

function reverse(from: 'undo' | 'redo', to: 'undo' | 'redo'): void {
  const before = lengths.getState()
  const ends = before[from].at(-1)
  if (ends) lengths.setState({ ends, [from]: before[from].slice(0, -1), [to]: [...before[to], before.ends] })
}

/** Lengths go with the images that they were measured on, and when the user ends measuring. */
const forget = () => lengths.setState(lengths.getInitialState())
curve.subscribe((now, before) => now.bundle !== before.bundle && forget())
viewSettings.subscribe((now, before) => now.mode !== before.mode && forget())

/** Whoever takes back a misplaced end of a length wants to keep the line, without which there is nothing to measure. */
const isMeasuring = (): boolean => viewSettings.getState().mode === 'measure' && curve.getState().bundle !== null

export const undoInCurvedMpr = (): void => (isMeasuring() ? reverse('undo', 'redo') : undoLine())
export const redoInCurvedMpr = (): void => (isMeasuring() ? reverse('redo', 'undo') : redoLine())
