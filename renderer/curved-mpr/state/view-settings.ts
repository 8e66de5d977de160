/** What the mouse does, and how the images are shown. */
import { createStore } from 'zustand/vanilla'
import type { AdvancedViewerSession } from '#shared/windows/window-records.ts'
import { NARROW_WINDOW, windowFromRange, type VoiRange } from '../../imaging/index.ts'
import { CPR_ZOOM_MAX, CPR_ZOOM_MIN } from '../reformat/layout.ts'
import type { CprWindowLevel } from '../reformat/raster.ts'
import { defaultCurvedMprWindowLevel } from './window-presets.ts'

export type CurvedMprMode = 'draw' | 'measure' | 'scrub'

export const DRAW_PLANES = ['coronal', 'sagittal'] as const
export type DrawPlane = (typeof DRAW_PLANES)[number]

type ViewSettings = {
  /** The series for which the window was chosen. */
  readonly seriesInstanceUID: string | null
  /** The mode that is switched on; null if none is. */
  readonly mode: CurvedMprMode | null
  /** The reference view that is shown. The line is drawn on it. */
  readonly drawPlane: DrawPlane
  readonly windowLevel: CprWindowLevel
  /** False while the window only stands there until the volume tells its own. */
  readonly isWindowSet: boolean
  /** How much counts as 1 when the window is changed: less in a volume whose values are fractions, as a map in mm²/s. */
  readonly unit: number
  /** The zoom of the strips and of the cross-section. */
  readonly zoom: number
}

export const viewSettings = createStore<ViewSettings>(() => ({
  seriesInstanceUID: null, mode: 'draw', drawPlane: 'coronal', windowLevel: { center: 40, width: 400 }, isWindowSet: false, unit: 1, zoom: 1,
}))

/** Begins with the window of the main window's cell. When another volume of the same series is shown, all settings stay. */
export function beginViewSettings(session: AdvancedViewerSession): void {
  const { seriesInstanceUID, modality, stackSnapshot } = session
  if (viewSettings.getState().seriesInstanceUID === seriesInstanceUID) return
  viewSettings.setState({ seriesInstanceUID, windowLevel: defaultCurvedMprWindowLevel(modality, stackSnapshot?.voi), isWindowSet: false })
}

/** Only one mode can be on: switching one on ends the one before. */
export function setMode(mode: CurvedMprMode, isOn: boolean): void {
  viewSettings.setState((before) => ({ mode: isOn ? mode : before.mode === mode ? null : before.mode }))
}

export const setWindowLevel = (windowLevel: CprWindowLevel): void => viewSettings.setState({ windowLevel, isWindowSet: true })

/** The window for which whole numbers are fine steps. */
const USUAL_WIDTH = 400

/** To be called with the window that suits the volume. One that the user has set while it was loading stays. */
export function suggestWindow(range: VoiRange | undefined): void {
  if (!range) return
  const { wl: center, ww: width } = windowFromRange(range)
  viewSettings.setState({ unit: width < NARROW_WINDOW ? width / USUAL_WIDTH : 1 })
  if (!viewSettings.getState().isWindowSet) setWindowLevel({ center, width })
}

export function zoomStrips(factor: number): void {
  viewSettings.setState(({ zoom }) => ({ zoom: Math.min(CPR_ZOOM_MAX, Math.max(CPR_ZOOM_MIN, zoom * factor)) }))
}
