/**
 * The drawings on images. The toolkit files them under a frame of reference, which all series of an exam may share.
 * Here a drawing belongs to the image that it was drawn on, or on a rebuilt plane to the space of its volume, and through
 * these to a cell.
 */
import { BaseVolumeViewport, getRenderingEngines, StackViewport, VolumeViewport, type Types as CoreTypes } from '@cornerstonejs/core'
import { annotation as toolkitAnnotations, utilities, type Types } from '@cornerstonejs/tools'
import { along, minus, type Vector3 } from '#shared/geometry/vectors.ts'
import { slabOf, type Slab } from '../measure/slab.ts'
import { pointOnPlanes } from '../measure/target.ts'

export type Annotation = Types.Annotation

const { state, selection } = toolkitAnnotations

const viewports = () => getRenderingEngines()?.flatMap((engine) => engine.getViewports()) ?? []

/** Noted on a drawing on a rebuilt plane. */
type OnVolume = {
  volume?: string
  /** The frame of reference of the volume, which the next volume of the series has, too. */
  volumeSpace?: string
  /** Where the planes of the volume have the origin of the patient's coordinates. */
  origin?: Vector3
}

/** Notes on a drawing which volume it lies on, if it is on a rebuilt plane. Must be called as soon as the drawing is begun. */
export function noteVolume({ metadata, data }: Annotation, viewport: object | undefined): void {
  if (!metadata || !(viewport instanceof BaseVolumeViewport)) return
  const volume = viewport.getVolumeId()
  Object.assign(metadata, { volumeSpace: viewport.getFrameOfReferenceUID(), volume, origin: pointOnPlanes(volume, [0, 0, 0]) } satisfies OnVolume)
  // The toolkit would show the drawing, flattened, in every plane through its first point. Only a single point looks the
  // same in all planes.
  if (viewport instanceof VolumeViewport && data.handles?.points?.length !== 1) delete metadata.planeRestriction
}

/** The id of the image that the drawing lies on, or the space of the volume whose rebuilt plane it lies on. */
export const drawnOn = ({ metadata }: Annotation): string | undefined => (metadata as OnVolume | undefined)?.volumeSpace ?? metadata?.referencedImageId

function shows(viewport: CoreTypes.IViewport, imageOrVolume: string): boolean {
  if (viewport instanceof StackViewport) return viewport.hasImageId(imageOrVolume)
  return viewport.getFrameOfReferenceUID() === imageOrVolume
}

const viewportShowing = (imageOrVolume: string | undefined) =>
  viewports().find((viewport) => imageOrVolume !== undefined && shows(viewport, imageOrVolume))

/** Ids of images and volumes that a feature shows by its own means, without a viewport of the toolkit. */
const shownOtherwise = new Set<string>()

/** Lets drawings live on an image or volume that no viewport of the toolkit shows. Answers the function that ends it. */
export function showDrawingsOn(imageOrVolume: string): () => void {
  shownOtherwise.add(imageOrVolume)
  return () => void shownOtherwise.delete(imageOrVolume)
}

/** Whether the image or volume is in a viewport, even if that shows another of its slices right now. */
export const isShownSomewhere = (imageOrVolume: string): boolean =>
  shownOtherwise.has(imageOrVolume) || viewportShowing(imageOrVolume) !== undefined

export const elementShowing = (imageOrVolume: string | undefined): HTMLDivElement | undefined => viewportShowing(imageOrVolume)?.element

/** The id of the image or volume whose voxels are beneath the drawing now. */
export function voxelsBeneath(annotation: Annotation): string | undefined {
  const { volumeSpace, volume } = (annotation.metadata ?? {}) as OnVolume
  const shown = viewports().flatMap((viewport) =>
    (viewport instanceof BaseVolumeViewport && viewport.getFrameOfReferenceUID() === volumeSpace ? viewport.getVolumeId() : []))
  // While a series grows, its cells may show different volumes. The latest is in the viewport that was made last.
  return shown.find((each) => each === volume) ?? shown.at(-1) ?? drawnOn(annotation)
}

/** The thick slice that the drawing lies on, if its plane shows one. */
export const slabBehind = (annotation: Annotation): Slab | undefined => slabOf(viewportShowing(drawnOn(annotation)))

/** The planes of a series with a tilted gantry move when more of its images are found. What was drawn on them has to go along. */
export function moveWithPlanes(annotations: readonly Annotation[]): void {
  for (const annotation of annotations) {
    const { metadata, data: { handles, contour } } = annotation
    const { volumeSpace, origin: before } = (metadata ?? {}) as OnVolume
    if (!volumeSpace || !before || !isShownSomewhere(volumeSpace)) continue
    const volume = voxelsBeneath(annotation)!
    const origin = pointOnPlanes(volume, [0, 0, 0])
    const way = minus(origin, before)
    // The toolkit may use one point in two of these places. It moves once.
    const points = new Set([metadata?.planeRestriction?.point, ...(handles?.points ?? []), ...(contour?.polyline ?? [])])
    for (const point of points) if (point) Object.assign(point, along(point, [1, way]))
    Object.assign(metadata!, { volume, origin } satisfies OnVolume)
    annotation.invalidated = true
  }
}

export const findAnnotation = (id: string): Annotation | undefined => state.getAnnotation(id)

export function annotationsOn(imagesAndVolumes: readonly string[]): Annotation[] {
  const wanted = new Set(imagesAndVolumes)
  return state.getAllAnnotations().filter((annotation) => wanted.has(drawnOn(annotation) ?? ''))
}

export function annotationsOfViewport(viewportId: string): Annotation[] {
  const viewport = viewports().find(({ id }) => id === viewportId)
  return viewport ? state.getAllAnnotations().filter((annotation) => shows(viewport, drawnOn(annotation) ?? '')) : []
}

/** Whether the drawing lies on the very image or slice that the viewport shows right now, or did so until it was deleted. */
export function isOnPicture(annotation: Annotation, viewportId: string): boolean {
  const viewport = viewports().find(({ id }) => id === viewportId)
  return viewport !== undefined && shows(viewport, drawnOn(annotation) ?? '') && utilities.planar.filterAnnotationsForDisplay(viewport, [annotation]).length > 0
}

export const allAnnotations = (): Annotation[] => state.getAllAnnotations()

export function removeAnnotations(annotations: readonly Annotation[]): void {
  for (const { annotationUID } of annotations) {
    if (!annotationUID || !findAnnotation(annotationUID)) continue
    // The toolkit fails over a selected drawing that no longer exists, so the selection has to go first.
    selection.setAnnotationSelected(annotationUID, false)
    state.removeAnnotation(annotationUID)
  }
}

/** Removes drawings, and puts others back onto their image or volume. A selected drawing that only gets another version stays selected. */
export function exchangeAnnotations(gone: readonly Annotation[], back: readonly Annotation[]): void {
  const selected = selection.getAnnotationsSelected()
  removeAnnotations(gone)
  for (const annotation of back) {
    const { annotationUID = '' } = annotation
    const imageOrVolume = drawnOn(annotation) ?? ''
    const target = elementShowing(imageOrVolume) ?? (shownOtherwise.has(imageOrVolume) ? imageOrVolume : undefined)
    annotation.highlighted = false
    if (!target) continue
    moveWithPlanes([annotation])
    state.addAnnotation(annotation, target)
    if (selected.includes(annotationUID)) selection.setAnnotationSelected(annotationUID, true, true)
  }
}

export function selectedAnnotations(): Annotation[] {
  return selection.getAnnotationsSelected().flatMap((id) => findAnnotation(id) ?? [])
}

export function selectAnnotation({ annotationUID }: Annotation): void {
  if (!annotationUID || !findAnnotation(annotationUID)) return
  selection.setAnnotationSelected(annotationUID)
  redrawAnnotations()
}

export function deselectAnnotations(annotations: readonly Annotation[]): void {
  for (const annotation of annotations) {
    if (annotation.annotationUID) selection.setAnnotationSelected(annotation.annotationUID, false)
    // The drawing would otherwise stay highlighted until the pointer is back on the image.
    annotation.highlighted = false
  }
  redrawAnnotations()
}

/** Redraws all viewports where no id is given. */
export function redrawAnnotations(viewportId?: string): void {
  const ids = viewports().map(({ id }) => id).filter((id) => viewportId === undefined || id === viewportId)
  if (ids.length > 0) utilities.triggerAnnotationRenderForViewportIds(ids)
}
