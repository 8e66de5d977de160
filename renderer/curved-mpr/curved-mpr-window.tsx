import { VolumeWindow } from '../volume-window/index.ts'
import { CurvedMprToolbar } from './toolbar/curved-mpr-toolbar.tsx'
import { CurvedMprViewportGrid } from './views/curved-mpr-viewport-grid.tsx'

/** One series along a line that the user draws: a vessel or a spine, made straight. */
export function CurvedMprWindowApp() {
  return <VolumeWindow kind="curvedMpr" Toolbar={CurvedMprToolbar} EarlyToolbar={CurvedMprToolbar} View={CurvedMprViewportGrid} />
}
