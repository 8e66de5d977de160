/** What the features may use of the imaging toolkit. Its quirks end in this folder. */
export {
  annotationsOfCell, clearAnnotationsForTools, clearViewportAnnotations, followDrawnAnnotations, redrawAnnotations,
  removeAnnotations, removeAnnotationsOfImages, type Annotation,
} from './annotations-of-cell.ts'
export {
  followRecovery, suspendStackRendering, WEBGL_RECOVERY_FAILED_EVENT, WEBGL_RECOVERY_RESET_EVENT,
} from './context-recovery.ts'
export { drawViewport, followLoadFailures, followNewImages } from './image-events.ts'
export { headerOfImage, numbersOf, type ImageHeader } from './image-header.ts'
export type { ImageId } from './image-id.ts'
export {
  bumpOpticalReadToken, imageIdsForInstance, imageIdsOfInstance, isOpticalReadAborted, releaseAllTrackedImageIds,
  releaseImageIdsForSeriesExcept, resetTrackedImageIds,
} from './image-ids.ts'
export { imagesThatFit, isImageLoaded, loadImage } from './image-loader.ts'
export * from './issue-tallies.ts'
export { nearestImageIndex } from './nearest-image.ts'
export * from './pixel-geometry.ts'
export { pixelValueAt, type PixelValue } from './pixel-values.ts'
export { showReformat, showReformatSlice, type Plane, type ReformatSlice } from './reformat.ts'
export {
  loadMprVolume, MprGeometryError, MprVolumeLoadCancelledError, releaseMprVolume, SegmentationCacheError,
} from './series-volume.ts'
export { decodeWorkerCount, ensureImagingInitialized } from './set-up.ts'
export { setViewportScaleOverlayEnabled } from './scale-bar.ts'
export { placesToTry, replaceStackImages } from './stack-images.ts'
export { createStackPrefetch, type StackPrefetch } from './stack-prefetch.ts'
export { isInverted, setInverted, stackViewOf, type StackView } from './stack-view.ts'
export { thumbnailOf } from './thumbnail.ts'
export {
  attachViewportTools, DEFAULT_PRIMARY_TOOL, destroyViewportToolGroup, disableStackViewportIfBound, setPrimaryTool,
} from './tool-groups.ts'
export { UnreadableImageError } from './unreadable-image.ts'
export { followViewport, type ViewportListener } from './viewport-events.ts'
export { provideTool, TOOL, VOLUME_OUTLINE_TOOL_NAMES, type ToolDefinition } from './tool-table.ts'
export { ultrasoundDisplaySpacing, type UltrasoundDisplaySpacing } from './ultrasound-calibration.ts'
export {
  enableOrthographicViewport, enableStackViewport, getEnabledViewport, getStackViewport, RENDERING_ENGINE_ID, resizeRenderingEngine, viewportIdForSlot, waitFrames,
  type AnyViewport, type StackViewport,
} from './viewports.ts'
export * from './voi.ts'
export { warmUpGraphics } from './warm-up.ts'
