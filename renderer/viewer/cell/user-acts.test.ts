/*
 * Runs `hasActed` over a table of cell states. Each row overrides an untouched cell with a few
 * traces, and the first two rows must not count as the user's doing.
 */
import { expect, it } from 'vitest'
import { newCellLesions } from '../../lesions/index.ts'
import { DEFAULT_TOOL } from '../../tools/index.ts'
import { NOTHING_SHOWN, type CellState } from '../state/cell-state.ts'
import type { LoadedPresentation } from '../state/presentations.ts'
import { hasActed, type UserTraces } from './user-acts.ts'

const { lesions: [lesion] } = newCellLesions('cell')
/**
 * The spread makes a new `drawing` object, and `hasActed` compares by identity with
 * `NOTHING_DRAWN`, so this lesion counts as drawn.
 */
const marked = { ...lesion!, drawing: { ...lesion!.drawing, marks: { first: 'image' } } }
/**
 * Can be empty, since `hasActed` only asks whether `saved.shown` is undefined.
 */
const saved = {} as LoadedPresentation

it.each<[string, Partial<UserTraces & CellState>, expected: boolean]>([
  ['nothing', {}, false],
  ['what comes by itself: a window, saved presentations, a lesion of which nothing is drawn', { voi: { wl: 40, ww: 80 }, saved: { matching: [saved] }, lesions: [lesion!] }, false],
  ['a press, or a turn of the wheel', { isHandled: true }, true],
  ['a tool that was chosen with its key', { activeTool: 'length' }, true],
  ['a clip that plays', { isPlaying: true }, true],
  ['another plane', { planeChoice: { plane: 'coronal' } }, true],
  ['a window that was typed beside the cell', { typedWindow: { wl: 40, ww: 80 } }, true],
  ['a saved presentation that is switched on', { saved: { matching: [saved], shown: saved } }, true],
  ['a lesion, also one that was brought back after a crash', { lesions: [lesion!, marked] }, true],
])('knows what the user has done: %s', (_, traces, expected) => {
  // `traces` comes last to win over the defaults, which alone give false, so a true result stems
  // from the row's own trace.
  expect(hasActed({ ...NOTHING_SHOWN, lesions: [], isHandled: false, activeTool: DEFAULT_TOOL, isPlaying: false, ...traces })).toBe(expected)
})
