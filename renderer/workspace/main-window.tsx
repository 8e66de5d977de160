import { useStore } from 'zustand'
import { WindowDialogs } from '../dialogs/index.ts'
import { ExportDialogs } from '../export/index.ts'
import { useGrid, useIsPaused } from '../session/index.ts'
import { LeaveDialog } from '../leaving/index.ts'
import { CalibrationDialog, useHistoryKeys } from '../tools/index.ts'
import { DetailsPanel } from './details/details-panel.tsx'
import { DropZone } from './frame/drop-zone.tsx'
import { HistoryPanel } from './history/history-panel.tsx'
import { LayoutToolbar } from './grid/layout-toolbar.tsx'
import { LeftPanel } from './panels/left-panel.tsx'
import { LeftRail } from './frame/left-rail.tsx'
import styles from './main-window.module.css'
import { MessageDialog, MessageStrip } from './frame/message-dialog.tsx'
import { panelState } from './panels/panel-state.ts'
import { PausedWorkspace } from './grid/paused-workspace.tsx'
import { RightPanel } from './panels/right-panel.tsx'
import { StartScreen } from './frame/start-screen.tsx'
import { StatusBar } from './progress/status-bar.tsx'
import { useKeptPresses } from './frame/use-kept-presses.ts'
import { StudyBrowser } from './study-list/study-browser.tsx'
import { ViewportGrid } from './grid/viewport-grid.tsx'

export function MainWindow() {
  useHistoryKeys()
  const leftRailMode = useStore(panelState, (panels) => panels.leftRailMode)
  return (
    <div className={styles.window} onClickCapture={useKeptPresses()}>
      <MessageStrip />
      <div className={styles.row}>
        <LeftRail />
        <LeftPanel>
          {leftRailMode === 'studies' ? <StudyBrowser /> : <HistoryPanel onlyFavourites={leftRailMode === 'favourites'} />}
        </LeftPanel>
        <main className={styles.centre}>
          <Centre />
        </main>
        <RightPanel>
          <DetailsPanel />
        </RightPanel>
      </div>
      <StatusBar />
      <ExportDialogs />
      <MessageDialog />
      <CalibrationDialog />
      <WindowDialogs />
      <LeaveDialog hasSnapshots />
      <DropZone />
    </div>
  )
}

function Centre() {
  const hasSeries = useGrid(({ cells }) => cells.some((cell) => cell !== null))
  return hasSeries ? <Workspace /> : <StartScreen />
}

function Workspace() {
  const isPaused = useIsPaused()
  return (
    <>
      <h1 className={styles.heading}>Orvelle</h1>
      <LayoutToolbar />
      {isPaused ? <PausedWorkspace /> : <ViewportGrid />}
    </>
  )
}
