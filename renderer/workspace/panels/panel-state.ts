/** Keeps which panels of the main window are open. The user's choices are stored for the next start. */
import { createStore } from 'zustand/vanilla'
import { reportUsage } from '../../analytics/index.ts'
import { visibleSlotCount, type LayoutPreset } from '../../viewer/index.ts'
import { readStored, writeStored } from '../../ui/index.ts'

export type LeftRailMode = 'studies' | 'favourites' | 'history'

type PanelState = {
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
const REOPENED_KEY = 'orvelle-panel-2x2-migrated'

function readPanelFlag(key: string, fallback: boolean): boolean {
  const stored = readStored(key)
  return stored === '1' || (stored !== '0' && fallback)
}

const writePanelFlag = (key: string, flag: boolean) => writeStored(key, flag ? '1' : '0')

/**
 * Opens both panels once if both were stored as closed. An earlier version stored this when the user chose four cells,
 * although the user had closed nothing.
 */
function reopenPanelsOnce(): void {
  if (readStored(REOPENED_KEY)) return
  if ([STUDIES_PANEL_OPEN_KEY, DETAILS_PANEL_OPEN_KEY].every((key) => readStored(key) === '0')) {
    writePanelFlag(STUDIES_PANEL_OPEN_KEY, true)
    writePanelFlag(DETAILS_PANEL_OPEN_KEY, true)
  }
  writePanelFlag(REOPENED_KEY, true)
}

export function storedPanelState(): PanelState {
  reopenPanelsOnce()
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

export const showStudies = () => panelState.setState({ leftRailMode: 'studies' })

/** Shows a mode in the left panel, and opens the panel if it was closed. */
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
  reportUsage({ type: 'sidebarPinned', isPinned: leftRailExpanded })
  panelState.setState({ leftRailExpanded })
}

/** Whether the panel is open is stored only if it is pinned. */
export function toggleDetailsPanel(): void {
  const { detailsPanelOpen, detailsPanelPinned } = panelState.getState()
  if (detailsPanelPinned) writePanelFlag(DETAILS_PANEL_OPEN_KEY, !detailsPanelOpen)
  panelState.setState({ detailsPanelOpen: !detailsPanelOpen })
}

export function toggleDetailsPanelPin(): void {
  const { detailsPanelOpen, detailsPanelPinned } = panelState.getState()
  writePanelFlag(DETAILS_PANEL_PINNED_KEY, !detailsPanelPinned)
  if (!detailsPanelPinned) writePanelFlag(DETAILS_PANEL_OPEN_KEY, detailsPanelOpen)
  panelState.setState({ detailsPanelPinned: !detailsPanelPinned })
}

/** Whether a layout leaves little room to each cell. */
const isCrampedLayout = (layout: LayoutPreset): boolean => visibleSlotCount(layout) > 2

/** The panels as they were before the cramped layout. */
let before = panelState.getState()

/** Closes panels when the user chooses a cramped layout, and opens them again when he chooses another one. */
export function fitPanelsTo(layout: LayoutPreset, previous: LayoutPreset): void {
  if (isCrampedLayout(layout) === isCrampedLayout(previous)) return
  if (isCrampedLayout(layout)) {
    before = panelState.getState()
    panelState.setState({ detailsPanelOpen: false, leftRailExpanded: false })
    return
  }
  if (before.detailsPanelOpen && panelState.getState().detailsPanelPinned) {
    writePanelFlag(DETAILS_PANEL_OPEN_KEY, true)
    panelState.setState({ detailsPanelOpen: true })
  }
  // A rail that the user has folded meanwhile stays folded.
  if (before.leftRailExpanded && readPanelFlag(LEFT_RAIL_EXPANDED_KEY, true)) panelState.setState({ leftRailExpanded: true })
}
