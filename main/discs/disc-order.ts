/** The order in which a disc is read around the image that the user is viewing. */

/** Files on either side of the image; they take a few seconds to read. */
const REACH = 20
export const FILES_AROUND = 2 * REACH + 1

/**
 * `files` are in display order, `index` is that of the file on screen, and `before` that of the one shown before it, or -1.
 * A drive reads forwards much faster, so the files are read backwards only when the user scrolls back.
 */
export function filesAround(files: readonly string[], index: number, before: number): string[] {
  const lower = files.slice(Math.max(0, index - REACH), index)
  const upper = files.slice(index + 1, index + 1 + REACH)
  const isScrollingBack = index < before && before - index <= REACH
  const around = isScrollingBack ? [...lower.toReversed(), ...upper] : [...upper, ...lower]
  return [...files.slice(index, index + 1), ...around]
}
