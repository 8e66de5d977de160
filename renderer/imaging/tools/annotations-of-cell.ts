/**
 * The toolkit files annotations under a frame of reference, which all series of an exam may share. What belongs
 * to a cell is told by the images of the cell's own stack, or by the volume of its reformatted plane.
 */
import { eventTarget, type Types as CoreTypes } from '@cornerstonejs/core'
import { annotation as toolkitAnnotations, Enums, utilities, type Types } from '@cornerstonejs/tools'
import type { ImageId } from '../headers/image-id.ts'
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

function annotationsOfCell(viewportId: string): readonly Annotation[] {
  const stack = getStackViewport(viewportId)
  const volumes = stack ? undefined : (getEnabledViewport(viewportId) as CoreTypes.IVolumeViewport | undefined)
  return stack ? annotationsOfImages(stack.getImageIds()) : annotationsOfVolumes(volumes?.getAllVolumeIds() ?? [])
}

export function removeAnnotations(annotations: readonly Annotation[]): void {
  for (const { annotationUID } of annotations) {
    if (annotationUID) toolkitAnnotations.state.removeAnnotation(annotationUID)
  }
}

export function redrawAnnotations(viewportId: string): void {
  if (getEnabledViewport(viewportId)) utilities.triggerAnnotationRenderForViewportIds([viewportId])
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
