/** What the neighbours may use of a cell that shows a series. */
export { DicomViewport } from './dicom-viewport.tsx'
export { provideFrameCapture } from './cell-capture.ts'
export type { CaptureParams } from './capture-params.ts'
export { keepKeysOn } from './controls/keep-keys-on.ts'
export { buildViewportOverlayLines, formatDicomDate, type OverlayContext } from './texts/overlay-lines.ts'
export { svgElement } from './layers/draw-marks.ts'
export { setAttribute } from './layers/set-attribute.ts'
export { placeOfImage } from './layers/overlay-picture.ts'
export { getFirstImageStage } from './loading/first-image-stage.ts'
export { lookAhead } from './loading/look-ahead.ts'
export {
  forgetPresentationChoice, preferredPresentation, presentationChoice, presentations, selectPresentation, turnPresentationOff, turnPresentationOn,
  type LoadedPresentation,
} from './state/presentations.ts'
export {
  followedBy, linkedViews, NOTHING_LINKED, withLink, type LinkName, type PatientPoint,
} from './state/linked-views.ts'
export { displaySeriesLabel } from './texts/series-label.ts'
export { beginSeries, liveImageOf, MAX_VIEWPORT_SLOTS, slotRuntime, type Live, type LiveImage } from './state/slot-runtime.ts'
export { SliceScrollBar } from './controls/slice-scroll-bar.tsx'
export { LiveText } from './texts/live-text.tsx'
export type { StackViewportHandle } from './stack-viewport-handle.ts'
export type {
  LayoutPreset, PatientTexts, StackViewportCallbacks, StackViewportProps, TopLeftControlCell,
} from './state/stack-viewport-props.ts'
export { isOtherwiseWanted, setGantryTiltCorrection, tiltChoices, wantsGantryTiltCorrection } from './tilt/tilt-choice.ts'
export { GantryTiltNotice } from './tilt/tilt-notice.tsx'
export { publishTiltLoadOutcome, tiltFailureMessageKey } from './tilt/tilt-outcome.ts'
