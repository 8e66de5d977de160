/** What the mouse does, and how the images are looked at. */
import { createStore } from 'zustand/vanilla'
import type { AdvancedViewerSession } from '#shared/windows/window-records.ts'
import { windowFromRange } from '../../imaging/index.ts'
import { firstRange } from '../../volume-window/index.ts'
import { CPR_ZOOM_MAX, CPR_ZOOM_MIN } from '../reformat/layout.ts'
import type { CprWindowLevel } from '../reformat/raster.ts'
import { defaultCurvedMprWindowLevel } from './window-presets.ts'

export type CurvedMprMode = 'draw' | 'measure' | 'scrub'

export const DRAW_PLANES = ['coronal', 'sagittal'] as const
export type DrawPlane = (typeof DRAW_PLANES)[number]

type Looks = {
  /** Of the series that it was set for. */
  readonly seriesInstanceUID: string | null
  /** One at a time, or none. */
  readonly mode: CurvedMprMode | null
  /** Of the two reference views the one that is seen, and drawn on. */
  readonly drawPlane: DrawPlane
  readonly windowLevel: CprWindowLevel
  /** Of the strips and the cross-section. */
  readonly zoom: number
}

export const looks = createStore<Looks>(() => ({
  seriesInstanceUID: null, mode: 'draw', drawPlane: 'coronal', windowLevel: { center: 40, width: 400 }, zoom: 1,
}))

/** The same series once more, with another volume, is looked at as before. */
export function beginLooks(session: AdvancedViewerSession): void {
  const { seriesInstanceUID, modality } = session
  if (looks.getState().seriesInstanceUID === seriesInstanceUID) return
  const range = firstRange(session)
  looks.setState({ seriesInstanceUID, windowLevel: defaultCurvedMprWindowLevel(modality, range && windowFromRange(range)) })
}

/** Switching one on ends the one before. */
export function setMode(mode: CurvedMprMode, isOn: boolean): void {
  looks.setState((before) => ({ mode: isOn ? mode : before.mode === mode ? null : before.mode }))
}

export const setWindowLevel = (windowLevel: CprWindowLevel): void => looks.setState({ windowLevel })

export function zoomStrips(factor: number): void {
  looks.setState(({ zoom }) => ({ zoom: Math.min(CPR_ZOOM_MAX, Math.max(CPR_ZOOM_MIN, zoom * factor)) }))
}
