/** Where reading a disc goes on around the image that the user looks at. */

/** Files on either side: a few seconds of reading. */
const REACH = 20
export const FILES_AROUND = 2 * REACH + 1

/**
 * The files in display order, beginning with the one at `place`; `before` is where the user was, or -1. A disc is read
 * forwards much faster, but whoever scrolls back needs what comes next there.
 */
export function filesAround(files: readonly string[], place: number, before: number): string[] {
  const lower = files.slice(Math.max(0, place - REACH), place)
  const upper = files.slice(place + 1, place + 1 + REACH)
  const isScrollingBack = place < before && before - place <= REACH
  const around = isScrollingBack ? [...lower.toReversed(), ...upper] : [...upper, ...lower]
  return [...files.slice(place, place + 1), ...around]
}
