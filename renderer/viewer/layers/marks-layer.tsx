import { useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { followPictures } from '../../imaging/index.ts'
import { slotRuntime } from '../state/slot-runtime.ts'
import { drawMarks } from './draw-marks.ts'
import type { LoadedPresentation } from '../state/presentations.ts'
import styles from './layers.module.css'

/** The marks of the saved presentation that the cell shows its image in. */
export function MarksLayer({ viewportId, slot }: { readonly viewportId: string; readonly slot: number }) {
  const shown = useStore(slotRuntime(slot), ({ saved }) => saved.shown)
  return shown && <Marks viewportId={viewportId} of={shown} />
}

function Marks({ viewportId, of }: { readonly viewportId: string; readonly of: LoadedPresentation }) {
  const layer = useRef<SVGSVGElement>(null)
  useLayoutEffect(() => {
    const draw = () => layer.current?.replaceChildren(...drawMarks(viewportId, of))
    draw()
    return followPictures(viewportId, draw)
  }, [viewportId, of])
  return <svg ref={layer} aria-hidden className={`presentation-marks-layer ${styles.layer}`} />
}
