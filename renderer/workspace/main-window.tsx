import { useStore } from 'zustand'
import { useIsPaused } from './advanced-windows.ts'
import { DropZone } from './drop-zone.tsx'
import { HistoryPanel } from './history-panel.tsx'
import { LayoutToolbar } from './layout-toolbar.tsx'
import { LeftPanel } from './left-panel.tsx'
import { LeftRail } from './left-rail.tsx'
import styles from './main-window.module.css'
import { MessageDialog, MessageStrip } from './message-dialog.tsx'
import { panelState } from './panel-state.ts'
import { PausedWorkspace } from './paused-workspace.tsx'
import { useScanSession } from './scan-session.ts'
import { StartScreen } from './start-screen.tsx'
import { StatusBar } from './status-bar.tsx'
import { StudyBrowser } from './study-browser.tsx'
import { ViewportGrid } from './viewport-grid.tsx'

export function MainWindow() {
  const hasStudies = useScanSession(({ index }) => index !== null && index.patients.length > 0)
  const leftRailMode = useStore(panelState, (panels) => panels.leftRailMode)
  return (
    <div className={styles.window}>
      <MessageStrip />
      <div className={styles.row}>
        <LeftRail />
        <LeftPanel>{leftRailMode === 'studies' ? <StudyBrowser /> : <HistoryPanel onlyFavourites={leftRailMode === 'favourites'} />}</LeftPanel>
        <main className={styles.centre}>{hasStudies ? <Workspace /> : <StartScreen />}</main>
      </div>
      <StatusBar />
      <MessageDialog />
      <DropZone />
    </div>
  )
}

function Workspace() {
  const isPaused = useIsPaused()
  return (
    <>
      <LayoutToolbar />
      {isPaused ? <PausedWorkspace /> : <ViewportGrid />}
    </>
  )
}
