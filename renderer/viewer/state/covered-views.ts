/**
 * While a cell goes over to another plane, or to another phase of a rebuilt one, a still picture of the old one covers it. Its
 * viewport already holds something else, of which nothing may be said or drawn on the picture, nor in the cells beside it.
 */
const questions = new Map<string, () => boolean>()

export const isCovered = (viewportId: string): boolean => questions.get(viewportId)?.() ?? false

/** `ask` answers whether the viewport is covered now. Answers the function to call when its cell is no longer on screen. */
export function noteCover(viewportId: string, ask: () => boolean): () => void {
  questions.set(viewportId, ask)
  return () => void questions.delete(viewportId)
}
