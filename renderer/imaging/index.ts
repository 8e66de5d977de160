/** What the features may use of the imaging toolkit. Its quirks end in this folder. */
export { isOpticalReadAborted } from '#shared/read-aborted.ts'
export {
  clearAnnotationsForTools, clearViewportAnnotations, followDrawnAnnotations, redrawAnnotations, removeAnnotations,
  removeAnnotationsOfImages, type Annotation,
} from './annotations-of-cell.ts'
export { followRecovery, suspendStackRendering, WEBGL_RECOVERY_FAILED_EVENT } from './context-recovery.ts'
export { headerOfImage, numbersOf, type ImageHeader } from './image-header.ts'
export type { ImageId } from './image-id.ts'
export {
  bumpOpticalReadToken, imageIdsForInstance, imageIdsOfInstance, releaseImageIdsForSeriesExcept, resetTrackedImageIds,
} from './image-ids.ts'
export { imagesThatFit, isImageLoaded, loadImage } from './image-loader.ts'
export {
  clearOpenIssueCounts, getSeriesIssueCounts, noteIssue, resetSeriesIssues, takeOpenIssueCounts,
} from './issue-tallies.ts'
export { nearestImageIndex } from './nearest-image.ts'
export { patientToPixel, pixelSpacingOfImage } from './pixel-geometry.ts'
export { pixelValueAt } from './pixel-values.ts'
export { showReformat, showReformatSlice, type Plane, type ReformatSlice } from './reformat.ts'
export { MprVolumeLoadCancelledError, releaseMprVolume, SegmentationCacheError } from './series-volume.ts'
export { ensureImagingInitialized } from './set-up.ts'
export { placesToTry, replaceStackImages } from './stack-images.ts'
export { createStackPrefetch, type StackPrefetch } from './stack-prefetch.ts'
export { setInverted, stackViewOf, type StackView } from './stack-view.ts'
export { thumbnailOf } from './thumbnail.ts'
export {
  attachViewportTools, DEFAULT_PRIMARY_TOOL, disableStackViewportIfBound, setPrimaryTool, setViewportScaleOverlayEnabled,
} from './tool-groups.ts'
export { provideTool, TOOL } from './tool-table.ts'
export { ultrasoundDisplaySpacing } from './ultrasound-calibration.ts'
export { UnreadableImageError } from './unreadable-image.ts'
export { followLoadFailures, followViewport } from './viewport-events.ts'
export {
  drawViewport, enableStackViewport, getEnabledViewport, getStackViewport, resizeRenderingEngine, viewportIdForSlot,
  type StackViewport,
} from './viewports.ts'
export {
  initialRange, ownWindowRange, rangeFromWindow, sameRange, tellsWindow, windowFromRange, type VoiRange,
} from './voi.ts'
export { warmUpGraphics } from './warm-up.ts'
