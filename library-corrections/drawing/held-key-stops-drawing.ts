import type { Correction } from '../correction.ts'

/**
 * No tool works while any key is held, and the toolkit misses releases that go to another program, as after Alt+Tab. Whoever pressed "B" and
 * drew at once, or let a key go late, drew nothing. Our tools need no key, and a press itself tells whether Ctrl or Shift is held.
 */
export const heldKeyStopsDrawing: Correction = {
  '@cornerstonejs/tools/dist/esm/eventListeners/keyboard/keyDownListener.js': [['return state.keyCode;', 'return undefined;']],
}
