/** What the neighbours may use of a cell that shows a series. */
import { lazy } from 'react'

export { formatDicomDate, formatPersonName } from './overlay-lines.ts'
export { displaySeriesLabel } from './series-label.ts'
export { EMPTY_SLOT_RUNTIME, MAX_VIEWPORT_SLOTS, slotRuntime, type SlotViewportRuntime } from './slot-runtime.ts'
export type {
  LayoutPreset, PatientTexts, StackLoadProgress, StackViewportCallbacks, StackViewportHandle, StackViewportProps,
} from './stack-viewport-props.ts'

/** Fetched when the first cell needs it. */
export const DicomViewport = lazy(async () => ({ default: (await import('./dicom-viewport.tsx')).DicomViewport }))
