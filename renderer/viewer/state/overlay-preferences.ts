/** Stores what the user wants to see on the images. It holds for all cells. Windows that are already open do not follow. */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { reportUsage } from '../../analytics/index.ts'
import { readStored, writeStored } from '../../ui/index.ts'

type OverlayPreferences = {
  /** Whether to show the overlay planes that scanners store in the groups 60xx of a file. */
  readonly fileOverlaysEnabled: boolean
  readonly scaleOverlayEnabled: boolean
  readonly patientOnViewportEnabled: boolean
  readonly cursorValueEnabled: boolean
}

const STORAGE_KEYS: Readonly<Record<keyof OverlayPreferences, string>> = {
  fileOverlaysEnabled: 'orvelle.viewer.fileOverlays',
  scaleOverlayEnabled: 'orvelle.viewer.scaleOverlay',
  patientOnViewportEnabled: 'orvelle.viewer.patientOnViewport',
  cursorValueEnabled: 'orvelle.viewer.cursorValue',
}

/** The patient's name is off at first, because it would be on every photo that somebody takes of the screen. */
const DEFAULTS: OverlayPreferences = {
  fileOverlaysEnabled: true,
  scaleOverlayEnabled: true,
  patientOnViewportEnabled: false,
  cursorValueEnabled: true,
}

function stored(preference: keyof OverlayPreferences): boolean {
  const text = readStored(STORAGE_KEYS[preference]) ?? String(DEFAULTS[preference])
  return text === 'true'
}

export const overlayPreferences = createStore<OverlayPreferences>(() => ({
  fileOverlaysEnabled: stored('fileOverlaysEnabled'),
  scaleOverlayEnabled: stored('scaleOverlayEnabled'),
  patientOnViewportEnabled: stored('patientOnViewportEnabled'),
  cursorValueEnabled: stored('cursorValueEnabled'),
}))

export const useOverlayPreferences = (): OverlayPreferences => useStore(overlayPreferences)

export function setOverlayPreference(preference: keyof OverlayPreferences, enabled: boolean): void {
  overlayPreferences.setState({ [preference]: enabled })
  writeStored(STORAGE_KEYS[preference], String(enabled))
  if (preference === 'cursorValueEnabled') reportUsage({ type: 'featureUsed', feature: 'cursor_value', enabled })
}
