/**
 * What is drawn on images. The toolkit files it under a frame of reference, which all series of an exam may share;
 * here it belongs to the image that it was drawn on, or to the volume of a rebuilt plane, and through these to a cell.
 */
import { BaseVolumeViewport, getRenderingEngines, StackViewport, VolumeViewport, type Types as CoreTypes } from '@cornerstonejs/core'
import { annotation as toolkitAnnotations, utilities, type Types } from '@cornerstonejs/tools'
import { seriesOfImage } from '../files/image-ids.ts'
import { imageLike } from '../measure/target.ts'

export type Annotation = Types.Annotation

const { state, selection } = toolkitAnnotations

const viewports = () => getRenderingEngines()?.flatMap((engine) => engine.getViewports()) ?? []

/** Of a drawing on a rebuilt plane, which the toolkit itself ties to nothing but a frame of reference. */
type OnVolume = { volumeId?: string; seriesUID?: string }

/** Right when it is begun. */
export function noteVolume({ metadata, data }: Annotation, viewport: object | undefined): void {
  if (!metadata || !(viewport instanceof BaseVolumeViewport)) return
  const volumeId = viewport.getVolumeId()
  Object.assign(metadata, { volumeId, seriesUID: seriesOfImage(imageLike(volumeId) ?? '') } satisfies OnVolume)
  // The toolkit would show it in every plane through its first point, flattened. Only a point looks the same in all.
  if (viewport instanceof VolumeViewport && data.handles?.points?.length !== 1) delete metadata.planeRestriction
}

/** An image's id, or that of a volume. */
export const placeOf = ({ metadata }: Annotation): string | undefined => (metadata as OnVolume | undefined)?.volumeId ?? metadata?.referencedImageId

function shows(viewport: CoreTypes.IViewport, place: string): boolean {
  if (viewport instanceof StackViewport) return viewport.hasImageId(place)
  return 'hasVolumeId' in viewport && (viewport as CoreTypes.IVolumeViewport).hasVolumeId(place)
}

const viewportShowing = (place: string | undefined) => viewports().find((viewport) => place !== undefined && shows(viewport, place))

/** Those that a feature shows by its own means. */
const otherPlaces = new Set<string>()

/** Lets drawings live on what is shown without a viewport of the toolkit. Answers the function that ends it. */
export function showPlace(place: string): () => void {
  otherPlaces.add(place)
  return () => void otherPlaces.delete(place)
}

/** Whether a viewport holds the place, be it another slice that it shows right now. */
export const isPlaceShown = (place: string): boolean => otherPlaces.has(place) || viewportShowing(place) !== undefined

export const elementShowing = (place: string | undefined): HTMLDivElement | undefined => viewportShowing(place)?.element

export const findAnnotation = (id: string): Annotation | undefined => state.getAnnotation(id)

export function annotationsOnPlaces(places: readonly string[]): Annotation[] {
  const wanted = new Set(places)
  return state.getAllAnnotations().filter((annotation) => wanted.has(placeOf(annotation) ?? ''))
}

export function annotationsOfViewport(viewportId: string): Annotation[] {
  const viewport = viewports().find(({ id }) => id === viewportId)
  return viewport ? state.getAllAnnotations().filter((annotation) => shows(viewport, placeOf(annotation) ?? '')) : []
}

export const allAnnotations = (): Annotation[] => state.getAllAnnotations()

/** Those on planes that were rebuilt from its images included. */
export function annotationsOfSeries(seriesUID: string): Annotation[] {
  const seriesOf = ({ metadata }: Annotation) => (metadata as OnVolume | undefined)?.seriesUID ?? seriesOfImage(metadata?.referencedImageId ?? '')
  return state.getAllAnnotations().filter((annotation) => seriesOf(annotation) === seriesUID)
}

export function removeAnnotations(annotations: readonly Annotation[]): void {
  for (const { annotationUID } of annotations) {
    if (!annotationUID || !findAnnotation(annotationUID)) continue
    // While the toolkit still knows it: it stumbles over a selection that is gone.
    selection.setAnnotationSelected(annotationUID, false)
    state.removeAnnotation(annotationUID)
  }
}

/** Each where it was. */
export function putAnnotationsBack(annotations: readonly Annotation[]): void {
  for (const annotation of annotations) {
    const place = placeOf(annotation) ?? ''
    const target = elementShowing(place) ?? (otherPlaces.has(place) ? place : undefined)
    annotation.highlighted = false
    if (target) state.addAnnotation(annotation, target)
  }
}

export function selectedAnnotations(): Annotation[] {
  return selection.getAnnotationsSelected().flatMap((id) => findAnnotation(id) ?? [])
}

export function deselectAnnotations(annotations: readonly Annotation[]): void {
  for (const annotation of annotations) {
    if (annotation.annotationUID) selection.setAnnotationSelected(annotation.annotationUID, false)
    // Or it would stay lit up until the pointer is back on the image.
    annotation.highlighted = false
  }
  redrawAnnotations()
}

/** All viewports without an id. */
export function redrawAnnotations(viewportId?: string): void {
  const ids = viewports().map(({ id }) => id).filter((id) => viewportId === undefined || id === viewportId)
  if (ids.length > 0) utilities.triggerAnnotationRenderForViewportIds(ids)
}
