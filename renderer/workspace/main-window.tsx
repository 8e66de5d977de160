import { useIsPaused } from './advanced-windows.ts'
import { DropZone } from './drop-zone.tsx'
import { LayoutToolbar } from './layout-toolbar.tsx'
import styles from './main-window.module.css'
import { MessageDialog, MessageStrip } from './message-dialog.tsx'
import { PausedWorkspace } from './paused-workspace.tsx'
import { useScanSession } from './scan-session.ts'
import { Splash } from './splash.tsx'
import { ViewportGrid } from './viewport-grid.tsx'

export function MainWindow() {
  const hasStudies = useScanSession(({ index }) => index !== null && index.patients.length > 0)
  return (
    <div className={styles.window}>
      <MessageStrip />
      <div className={styles.row}>
        <main className={styles.centre}>{hasStudies && <Workspace />}</main>
      </div>
      <MessageDialog />
      <DropZone />
      <Splash />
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
