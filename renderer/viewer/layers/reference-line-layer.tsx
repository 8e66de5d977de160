import { useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { clipLine, type Line } from '#shared/geometry/clip-line.ts'
import { crossingOf } from '#shared/geometry/planes.ts'
import { along, dot, minus } from '#shared/geometry/vectors.ts'
import { mayShareSpace } from '#shared/studies/space.ts'
import { cellView, followPictures, viewportIdForSlot } from '../../imaging/index.ts'
import { endAll } from '../../ui/index.ts'
import type { Cell } from '../cell/cell.ts'
import { isCovered } from '../state/covered-views.ts'
import { linkedViews } from '../state/linked-views.ts'
import styles from './layers.module.css'
import { setAttribute } from './set-attribute.ts'

/** The line is drawn this far to both sides, which is more than the size of any patient, and then cut off at the cell's edge. */
const REACH_MM = 1000

type ReferenceLineProps = {
  readonly viewportId: string
  /** The viewport of the active cell, whose slice cuts the others. */
  readonly activeViewportId: string
}

/** Shows a line where the slice of the active cell cuts the image in this one. */
export function ReferenceLineLayer({ cell: { slot, viewportId, grid } }: { readonly cell: Cell }) {
  const isOn = useStore(linkedViews, ({ referenceLines }) => referenceLines)
  const activeSlot = useStore(grid, (now) => now.activeSlot)
  return isOn && slot !== activeSlot && <ReferenceLine viewportId={viewportId} activeViewportId={viewportIdForSlot(activeSlot)} />
}

function lineIn(layer: SVGSVGElement, viewportId: string, activeViewportId: string): Line | undefined {
  const [view, other] = [cellView(viewportId), cellView(activeViewportId)]
  if (!view || !other || !mayShareSpace(view.space(), other.space())) return undefined
  const [plane, cutting] = [view.plane(), other.plane()]
  const crossing = plane && cutting && crossingOf(cutting, plane)
  if (!crossing) return undefined
  const { point, direction } = crossing
  const beside = dot(minus(plane.ipp, point), direction)
  const [from, to] = [beside - REACH_MM, beside + REACH_MM].map((mm) => view.placeOf(along(point, [mm, direction])))
  return from && to && clipLine([from, to], layer.clientWidth, layer.clientHeight)
}

function ReferenceLine({ viewportId, activeViewportId }: ReferenceLineProps) {
  const layer = useRef<SVGSVGElement>(null)
  const line = useRef<SVGPathElement>(null)
  useLayoutEffect(() => {
    const draw = () => {
      if ([viewportId, activeViewportId].some(isCovered)) return
      const ends = lineIn(layer.current!, viewportId, activeViewportId)
      setAttribute(line.current!, 'd', ends ? `M${ends.join('L')}` : '')
    }
    draw()
    return endAll([viewportId, activeViewportId].map((each) => followPictures(each, draw)))
  }, [viewportId, activeViewportId])
  return (
    <svg ref={layer} aria-hidden data-qa="reference-line" className={`${styles.layer} ${styles.referenceLine}`}>
      <path ref={line} />
    </svg>
  )
}
