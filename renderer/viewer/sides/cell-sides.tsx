import { useLayoutEffect } from 'react'
import { useStore } from 'zustand'
import { cellView, followPictures } from '../../imaging/index.ts'
import type { Cell } from '../cell/cell.ts'
import { isCovered } from '../state/covered-views.ts'
import styles from './cell-sides.module.css'
import { PatientSides } from './patient-sides.tsx'
import { sidesInCell } from './sides-in-cell.ts'

/**
 * Shows at the edges of a cell which sides of the patient lie there. They rarely change, so few pictures render anything here. The
 * cell's state keeps them, because its picture stays on screen while the next phase is loaded.
 */
export function CellSides({ cell: { viewportId, state } }: { readonly cell: Cell }) {
  const sides = useStore(state, (now) => now.sides)
  useLayoutEffect(() => {
    const follow = () => {
      if (isCovered(viewportId) || !cellView(viewportId)) return
      const now = sidesInCell(viewportId)
      const isSame = Object.values(now ?? {}).join() === Object.values(state.getState().sides ?? {}).join()
      if (!isSame) state.setState({ sides: now })
    }
    follow()
    return followPictures(viewportId, follow)
  }, [viewportId, state])
  return <PatientSides sides={sides} className={styles.inCell} data-on-image />
}
