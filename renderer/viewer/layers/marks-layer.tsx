import { useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { addPictureLayer, drawSvg, followPictures } from '../../imaging/index.ts'
import { endAll } from '../../ui/index.ts'
import type { Cell } from '../cell/cell.ts'
import { drawMarks, svgElement } from './draw-marks.ts'
import type { LoadedPresentation } from '../state/presentations.ts'
import styles from './layers.module.css'

/** Shows the marks of the saved presentation that is switched on. */
export function MarksLayer({ cell }: { readonly cell: Cell }) {
  const shown = useStore(cell.state, ({ saved }) => saved.shown)
  return shown && <Marks viewportId={cell.viewportId} of={shown} />
}

function Marks({ viewportId, of }: { readonly viewportId: string; readonly of: LoadedPresentation }) {
  const layer = useRef<SVGSVGElement>(null)
  useLayoutEffect(() => {
    const draw = () => layer.current?.replaceChildren(...drawMarks(viewportId, of))
    draw()
    return endAll([
      followPictures(viewportId, draw),
      addPictureLayer(viewportId, {
        above: 'drawings',
        take({ measurements, isAnonymous }) {
          const { clientWidth, clientHeight } = layer.current!
          const marks = measurements ? drawMarks(viewportId, of, !isAnonymous) : []
          const svg = svgElement('svg', { viewBox: `0 0 ${clientWidth} ${clientHeight}` }, marks) as SVGSVGElement
          return marks.length > 0 ? (context) => drawSvg(context, svg) : undefined
        },
      }),
    ])
  }, [viewportId, of])
  return <svg ref={layer} aria-hidden className={`presentation-marks-layer ${styles.layer}`} />
}
