import { useEffect } from 'react'
import { warmUpGraphics } from '../imaging/index.ts'
import { leavePlanes } from '../leaving/index.ts'
import { recallMeasurementLabels } from '../tools/index.ts'
import { VolumeWindow } from '../volume-window/index.ts'
import { MprToolbar } from './toolbar/mpr-toolbar.tsx'
import { MprViewportGrid } from './grid/mpr-viewport-grid.tsx'

/** One series in three planes. */
export function MprWindowApp() {
  // The graphics get ready while the images are still being read.
  useEffect(() => void warmUpGraphics('plane'), [])
  useEffect(recallMeasurementLabels, [])
  return <VolumeWindow kind="mpr" Toolbar={MprToolbar} View={MprViewportGrid} askToReplace={leavePlanes} showsGrowing />
}
