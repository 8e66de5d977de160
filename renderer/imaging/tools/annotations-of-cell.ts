/**
 * The toolkit files annotations under a frame of reference, which all series of an exam may share. What belongs
 * to a cell is told by the images of the cell's own stack, or by the volume of its reformatted plane.
 */
import { eventTarget, type Types as CoreTypes } from '@cornerstonejs/core'
import {
  annotation as toolkitAnnotations, cancelActiveManipulations, Enums, utilities, type Types,
} from '@cornerstonejs/tools'
import type { ImageId } from '../headers/image-id.ts'
import { TOOL, VOLUME_OUTLINE_TOOL_NAMES } from './tool-table.ts'
import { getEnabledViewport, getStackViewport } from '../stack/viewports.ts'

export type Annotation = Types.Annotation

function annotationsWhere(belongs: (metadata: NonNullable<Annotation['metadata']>) => boolean): Annotation[] {
  return toolkitAnnotations.state.getAllAnnotations().filter(({ metadata }) => metadata && belongs(metadata))
}

function annotationsOfImages(imageIds: readonly ImageId[]): Annotation[] {
  const images = new Set(imageIds)
  return annotationsWhere(({ referencedImageId }) => referencedImageId !== undefined && images.has(referencedImageId))
}

function annotationsOfVolumes(volumeIds: readonly string[]): Annotation[] {
  return annotationsWhere((metadata) => 'volumeId' in metadata && volumeIds.includes(String(metadata.volumeId)))
}

/** The cell's annotations, of the named tools only when names are given. */
function annotationsOfCell(viewportId: string, toolNames?: readonly string[]): readonly Annotation[] {
  const stack = getStackViewport(viewportId)
  const volumes = stack ? undefined : (getEnabledViewport(viewportId) as CoreTypes.IVolumeViewport | undefined)
  const all = stack ? annotationsOfImages(stack.getImageIds()) : annotationsOfVolumes(volumes?.getAllVolumeIds() ?? [])
  return toolNames ? all.filter(({ metadata }) => metadata && toolNames.includes(metadata.toolName)) : all
}

export function removeAnnotations(annotations: readonly Annotation[]): void {
  for (const { annotationUID } of annotations) {
    if (annotationUID) toolkitAnnotations.state.removeAnnotation(annotationUID)
  }
}

export function redrawAnnotations(viewportId: string): void {
  if (getEnabledViewport(viewportId)) utilities.triggerAnnotationRenderForViewportIds([viewportId])
}

function cancelDrawing(viewportId: string): void {
  const element = getEnabledViewport(viewportId)?.element
  if (element) cancelActiveManipulations(element)
}

export function clearAnnotationsForTools(toolNames: readonly string[], viewportId: string): void {
  cancelDrawing(viewportId)
  removeAnnotations(annotationsOfCell(viewportId, toolNames))
  redrawAnnotations(viewportId)
}

export function clearViewportAnnotations(
  viewportId: string,
  options: { readonly preserveVolumeOutlines?: boolean } = {},
): void {
  const cleared = Object.values(TOOL).filter(
    (name) => !(options.preserveVolumeOutlines && VOLUME_OUTLINE_TOOL_NAMES.includes(name)),
  )
  clearAnnotationsForTools(cleared, viewportId)
}

/** For images that no cell shows any more. */
export function removeAnnotationsOfImages(imageIds: readonly ImageId[]): void {
  removeAnnotations(annotationsOfImages(imageIds))
}

/** Tells of each annotation that has just been drawn on the cell; answers the function that ends it. */
export function followDrawnAnnotations(viewportId: string, listener: (annotation: Annotation) => void): () => void {
  const heard = (event: Event) => {
    const { annotation } = (event as CustomEvent<{ annotation: Annotation }>).detail
    if (annotationsOfCell(viewportId).includes(annotation)) listener(annotation)
  }
  eventTarget.addEventListener(Enums.Events.ANNOTATION_COMPLETED, heard)
  return () => eventTarget.removeEventListener(Enums.Events.ANNOTATION_COMPLETED, heard)
}
