import { useLayoutEffect, useState } from 'react'
import type { PictureSides } from '#shared/geometry/body-planes.ts'
import { followPictures } from '../../imaging/index.ts'
import type { Cell } from '../cell/cell.ts'
import styles from './cell-sides.module.css'
import { PatientSides } from './patient-sides.tsx'
import { sidesInCell } from './sides-in-cell.ts'

/** Shows at the edges of a cell which sides of the patient lie there. They rarely change, so few pictures render anything here. */
export function CellSides({ cell: { viewportId, reformat } }: { readonly cell: Cell }) {
  const [sides, setSides] = useState<PictureSides>()
  useLayoutEffect(() => {
    let shown = ''
    const follow = () => {
      // While another plane is being made, a still picture of the old one covers the cell.
      if (reformat.isUnfinished()) return
      const now = sidesInCell(viewportId)
      const letters = now ? Object.values(now).join() : ''
      if (letters === shown) return
      shown = letters
      setSides(now)
    }
    follow()
    return followPictures(viewportId, follow)
  }, [viewportId, reformat])
  return <PatientSides sides={sides} className={styles.inCell} />
}
