/** What the features may use of the imaging toolkit. Its quirks end in this folder. */
export {
  allAnnotations, annotationsOfViewport, annotationsOn, deselectAnnotations, drawnOn, findAnnotation, isShownSomewhere,
  putAnnotationsBack, redrawAnnotations, removeAnnotations, selectedAnnotations, showDrawingsOn, type Annotation,
} from './tools/annotations.ts'
export { cancelDrawing, dropAnyHalfDrawn, dropHalfDrawn, followAnnotations, markFinished, showPointer } from './tools/annotation-events.ts'
export { followRecovery, suspendStackRendering, WEBGL_RECOVERY_FAILED_EVENT, WEBGL_RECOVERY_RESET_EVENT } from './engine/context-recovery.ts'
export { numbersOf, type ImageHeader } from './headers/header-values.ts'
export { headerOfImage } from './headers/image-header.ts'
export type { ImageId } from './headers/image-id.ts'
export {
  bumpOpticalReadToken, frameIndexOf, imageIdsForInstance, imageIdsOfInstance, overlaysOfImage, releaseImageIdsForSeriesExcept,
  resetTrackedImageIds, seriesOfImage,
} from './files/image-ids.ts'
export { imagesThatFit, isImageLoaded, loadImage } from './files/image-loader.ts'
export { imageValues, type ImageValues } from './files/image-values.ts'
export {
  clearOpenIssueCounts, getSeriesIssueCounts, noteIssue, resetSeriesIssues, takeOpenIssueCounts,
} from './files/issue-tallies.ts'
export { frameOfReferenceOf, mayShareSpace, placedPlaneOf } from './headers/placed-plane.ts'
export { valueUnitOf } from './headers/pixel-values.ts'
export { pixelSpacingOfImage } from './headers/pixel-geometry.ts'
export { annotationsPicture } from './picture/annotations-picture.ts'
export { drawImage, pixelEdgeOnScreen, sizeOnScreen, type PictureSize } from './picture/image-picture.ts'
export { addPictureLayer, pictureLayers, type PictureContent } from './picture/picture-layers.ts'
export { drawSvg } from './picture/svg-picture.ts'
export { ZOOM_MAX, ZOOM_MIN } from './tools/drag-zoom-tool.ts'
export { showLoupe } from './tools/loupe.ts'
export { scaleRoomOnRight } from './tools/scale-overlay-tool.ts'
export { degreesBetween, distance } from './measure/lengths-and-angles.ts'
export { lengthUnitOf, toMeasure } from './measure/length-unit.ts'
export { readValues } from './measure/region-values.ts'
export type { RegionStatistics } from './measure/region-statistics.ts'
export { imageOfTarget } from './measure/target.ts'
export { placePlaneCamera, planeCameraOf } from './volume/plane-camera.ts'
export { enablePlaneViewport, putVolumeInPlane, showReformat, type Plane, type ReformatSlice, type ReformatView } from './volume/reformat.ts'
export { loadMprVolume, type MprVolumeLoadRequest, type SeriesVolume, type TiltCorrectionStatus } from './volume/series-volume.ts'
export { untilVolumeDrawn } from './volume/toolkit-volume.ts'
export { giveWay } from './voxels/give-way.ts'
export { loadVolumeImages } from './voxels/volume-images.ts'
export { MprGeometryError, MprVolumeLoadCancelledError, SegmentationCacheError } from './voxels/volume-errors.ts'
export { ensureImagingInitialized, prepareReading } from './engine/set-up.ts'
export type { OverlayPlane } from './files/overlay-planes.ts'
export { cellView, stackView, type CellView, type Presentation } from './stack/cell-view.ts'
export { sameFraming, WHOLE_IMAGE, type Framing } from './stack/camera.ts'
export { slicesToTry } from './stack/loaded-slices.ts'
export { flipped, rotatedBy } from './stack/orientation.ts'
export { plainPicture } from './stack/plain-picture.ts'
export { replaceStackImages, setStackImages } from './stack/stack-images.ts'
export { createStackPrefetch, type StackPrefetch } from './stack/stack-prefetch.ts'
export { thumbnailOf } from './stack/thumbnail.ts'
export {
  attachViewportTools, bindTools, disableStackViewportIfBound, isDrawingAt, setViewportScaleOverlayEnabled, type MouseInput,
} from './tools/tool-groups.ts'
export { setAnnotationStyle, setToolStyles, setViewportStyle, type DrawingStyle } from './tools/drawing-styles.ts'
export { regionOf, type RegionToolName } from './tools/region-tools.ts'
export { provideTool, setUpTool, type ToolkitToolName } from './tools/tool-table.ts'
export { createWheelSteps } from './tools/wheel-steps.ts'
export { ultrasoundDisplaySpacing } from './headers/ultrasound-calibration.ts'
export { UnreadableImageError } from './decoding/unreadable-image.ts'
export { followLoadFailures, followPictures, followViewport } from './stack/viewport-events.ts'
export { enableStackViewport, getEnabledViewport, resizeRenderingEngine, viewportIdForSlot } from './stack/viewports.ts'
export {
  hasGreyTable, initialRange, isColour, lacksWindow, ownWindowRange, rangeFromWindow, sameRange, tellsWindow, windowFromRange, type VoiRange,
} from './headers/voi.ts'
export { warmUpGraphics } from './volume/warm-up.ts'
