/** Shows series in cells, and handles what the user does in them. */
export { createCell, type Cell } from './cell/cell.ts'
export { clipsOf } from './cine/clips.ts'
export { DicomViewport } from './dicom-viewport.tsx'
export { copyPicture, provideCopying } from './cell/copying.ts'
export { keepKeysOn } from './controls/keep-keys-on.ts'
export { buildViewportOverlayLines, formatDicomDate, type OverlayContext } from './texts/overlay-lines.ts'
export { svgElement } from './layers/draw-marks.ts'
export { setAttribute } from './layers/set-attribute.ts'
export { matrixOfImage } from './layers/overlay-picture.ts'
export { getFirstImageStage } from './loading/first-image-stage.ts'
export { lookAhead } from './loading/look-ahead.ts'
export {
  forgetPresentationChoice, preferredPresentation, presentationChoice, presentations, selectPresentation, switchPresentationOff, switchPresentationOn,
  type LoadedPresentation,
} from './state/presentations.ts'
export {
  followedBy, linkedViews, NOTHING_LINKED, withLink, type LinkName, type PatientPoint,
} from './layers/linked-views.ts'
export { displaySeriesLabel } from './texts/series-label.ts'
export { NO_IMAGE, type LiveImage } from './state/cell-state.ts'
export type { LayoutPreset } from '#shared/windows/window-records.ts'
export { MAX_VIEWPORT_SLOTS, type Grid } from './state/grid-layout.ts'
export { patientTextsOf, type ListedSeries, type PatientTexts } from './state/listed-series.ts'
export type { Live } from './state/live.ts'
export { setOverlayPreference, useOverlayPreferences } from './state/overlay-preferences.ts'
export { PatientSides } from './sides/patient-sides.tsx'
export { sidesInCell } from './sides/sides-in-cell.ts'
export { SliceScrollBar } from './slices/slice-scroll-bar.tsx'
export { LiveText } from './texts/live-text.tsx'
export { isOtherwiseWanted, setGantryTiltCorrection, tiltChoices, wantsGantryTiltCorrection } from './tilt/tilt-choice.ts'
export { GantryTiltNotice } from './tilt/tilt-notice.tsx'
export { publishTiltLoadOutcome, tiltFailureMessageKey } from './tilt/tilt-outcome.ts'
