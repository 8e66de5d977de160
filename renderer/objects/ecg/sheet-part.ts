/** Computes which part of a scrolled sheet to draw. */

export type SheetPart = { readonly x: number; readonly y: number; readonly width: number; readonly height: number }

/** On each side a quarter of the view is drawn beyond its edge, so that a small scroll finds it already there. */
const MARGIN = 1 / 4

function span(length: number, view: number, scroll: number): readonly [start: number, length: number] {
  const step = view * MARGIN
  const whole = view + 3 * step
  if (length <= whole || view === 0) return [0, length]
  const start = Math.min(length - whole, Math.max(0, (Math.floor(scroll / step) - 1) * step))
  return [start, whole]
}

/**
 * The answer changes only now and then while the stage is scrolled. A sheet that is not much larger than the stage is
 * drawn whole.
 */
export function partInView(
  sheet: { readonly width: number; readonly height: number },
  view: { readonly width: number; readonly height: number },
  scroll: { readonly left: number; readonly top: number },
): SheetPart {
  const [x, width] = span(sheet.width, view.width, scroll.left)
  const [y, height] = span(sheet.height, view.height, scroll.top)
  return { x, y, width, height }
}
