/** Which panels of the main window are open. What the user chose is kept for the next start. */
import { createStore } from 'zustand/vanilla'

export type LeftRailMode = 'studies' | 'favourites' | 'history'

export type PanelState = {
  readonly leftRailMode: LeftRailMode
  readonly leftRailExpanded: boolean
  readonly studyPanelOpen: boolean
  readonly detailsPanelOpen: boolean
  readonly detailsPanelPinned: boolean
}

const LEFT_RAIL_EXPANDED_KEY = 'orvelle.leftRail.expanded'
const STUDIES_PANEL_OPEN_KEY = 'orvelle-panel-studies'
const DETAILS_PANEL_OPEN_KEY = 'orvelle-panel-details'
const DETAILS_PANEL_PINNED_KEY = 'orvelle-panel-details-pinned'

function readPanelFlag(key: string, fallback: boolean): boolean {
  try {
    const stored = localStorage.getItem(key)
    return stored === '1' || (stored !== '0' && fallback)
  } catch {
    return fallback
  }
}

function writePanelFlag(key: string, flag: boolean): void {
  try {
    localStorage.setItem(key, flag ? '1' : '0')
  } catch (error) {
    console.warn('The panel keeps its state for this window only:', error)
  }
}

export function storedPanelState(): PanelState {
  const detailsPanelPinned = readPanelFlag(DETAILS_PANEL_PINNED_KEY, false)
  return {
    leftRailMode: 'studies',
    leftRailExpanded: readPanelFlag(LEFT_RAIL_EXPANDED_KEY, true),
    studyPanelOpen: readPanelFlag(STUDIES_PANEL_OPEN_KEY, true),
    detailsPanelPinned,
    detailsPanelOpen: detailsPanelPinned && readPanelFlag(DETAILS_PANEL_OPEN_KEY, false),
  }
}

export const panelState = createStore(storedPanelState)

export function showStudies(): void {
  panelState.setState({ leftRailMode: 'studies' })
}

/** What the rail's mode buttons do: the panel shows the mode, and opens if it was closed. */
export function changeLeftRailMode(leftRailMode: LeftRailMode): void {
  if (!panelState.getState().studyPanelOpen) toggleStudyPanel()
  panelState.setState({ leftRailMode })
}

export function toggleStudyPanel(): void {
  const studyPanelOpen = !panelState.getState().studyPanelOpen
  writePanelFlag(STUDIES_PANEL_OPEN_KEY, studyPanelOpen)
  panelState.setState({ studyPanelOpen })
}

export function setLeftRailExpanded(leftRailExpanded: boolean): void {
  writePanelFlag(LEFT_RAIL_EXPANDED_KEY, leftRailExpanded)
  panelState.setState({ leftRailExpanded })
}
