import { useLayoutEffect, useState } from 'react'
import type { PictureSides } from '#shared/geometry/body-planes.ts'
import { followPictures } from '../../imaging/index.ts'
import styles from './cell-sides.module.css'
import { PatientSides } from './patient-sides.tsx'
import { sidesInCell } from './sides-in-cell.ts'

/** Shows at the edges of a cell which sides of the patient lie there. They rarely change, so few pictures render anything here. */
export function CellSides({ viewportId }: { readonly viewportId: string }) {
  const [sides, setSides] = useState<PictureSides>()
  useLayoutEffect(() => {
    let shown = ''
    const follow = () => {
      const now = sidesInCell(viewportId)
      const letters = now ? Object.values(now).join() : ''
      if (letters === shown) return
      shown = letters
      setSides(now)
    }
    follow()
    return followPictures(viewportId, follow)
  }, [viewportId])
  return <PatientSides sides={sides} className={styles.inCell} />
}
