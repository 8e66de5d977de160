import type { Correction } from '../correction.ts'

/**
 * The toolkit ignores the mouse for two seconds after a touch, and touches after the mouse, since browsers follow a tap with a click.
 * Ours don't, as the end of each touch on an image is prevented. Who had just tapped drew a line of 0 mm with the mouse in the other hand.
 */
export const handsTakeTurns: Correction = {
  '@cornerstonejs/tools/dist/esm/eventListeners/touch/preventGhostClick.js': [['antiGhostDelay = 2000', 'antiGhostDelay = -1']],
}
