import { VolumeWindow } from '../volume-window/index.ts'
import { MprToolbar } from './toolbar/mpr-toolbar.tsx'
import { MprViewportGrid } from './grid/mpr-viewport-grid.tsx'

/** One series in three planes. */
export function MprWindowApp() {
  return <VolumeWindow kind="mpr" Toolbar={MprToolbar} View={MprViewportGrid} showsGrowing />
}
