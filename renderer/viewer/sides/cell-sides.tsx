import { useLayoutEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { cellView, followPictures } from '../../imaging/index.ts'
import type { Cell } from '../cell/cell.ts'
import { isCovered } from '../state/covered-views.ts'
import styles from './cell-sides.module.css'
import { PatientSides } from './patient-sides.tsx'
import sideStyles from './patient-sides.module.css'
import { isMirroredUnseen, sidesInCell } from './sides-in-cell.ts'

/**
 * Shows at the edges of a cell which sides of the patient lie there. They rarely change, so few pictures render anything here. The
 * cell's state keeps them, because its picture stays on screen while the next phase is loaded.
 */
export function CellSides({ cell: { viewportId, state } }: { readonly cell: Cell }) {
  const { t } = useTranslation('viewer')
  const sides = useStore(state, (now) => now.sides)
  const isMirrored = useStore(state, (now) => now.isMirrored)
  useLayoutEffect(() => {
    const follow = () => {
      if (isCovered(viewportId) || !cellView(viewportId)) return
      const now = sidesInCell(viewportId)
      const isSame = Object.values(now ?? {}).join() === Object.values(state.getState().sides ?? {}).join()
      if (!isSame) state.setState({ sides: now })
      const isMirrored = isMirroredUnseen(viewportId)
      if (isMirrored !== state.getState().isMirrored) state.setState({ isMirrored })
    }
    follow()
    return followPictures(viewportId, follow)
  }, [viewportId, state])
  return (
    <>
      <PatientSides sides={sides} className={styles.inCell} data-on-image />
      {isMirrored && <span data-edge="top" className={`${sideStyles.side} ${styles.inCell}`} data-on-image>{t('overlays.mirrored')}</span>}
    </>
  )
}
