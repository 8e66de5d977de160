/**
 * The toolkit files annotations under a frame of reference, which all series of an exam may share. What belongs
 * to a cell is told by the images of the cell's own stack.
 */
import type { Types } from '@cornerstonejs/tools'

export type Annotation = Types.Annotation

/** The cell's annotations, of the named tools only when names are given. */
export function annotationsOfCell(_viewportId: string, _toolNames?: readonly string[]): readonly Annotation[] {
  return []
}
export function clearViewportAnnotations(
  _viewportId?: string,
  _options?: { readonly preserveVolumeOutlines?: boolean },
): void {}
export function clearAnnotationsForTools(_toolNames: readonly string[], _viewportId?: string): void {}
export function redrawAnnotations(_viewportId: string): void {}
