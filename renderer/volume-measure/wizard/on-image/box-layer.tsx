import { useEffect, useEffectEvent, useLayoutEffect, useRef, type PointerEvent } from 'react'
import type { Point2 } from '#shared/lesions/volume-records.ts'
import { cellView, followPictures, lineAround, placeTextsOf, takePress } from '../../../imaging/index.ts'
import { matrixOfImage } from '../../../viewer/index.ts'
import { placeAt } from '../../draw/place.ts'
import type { MeasuredCell } from '../../measured/measured-cell.ts'
import type { Box } from '../../../lesions/index.ts'
import { clampBox, handlePoint, HANDLES, moveBox, nearestHandle, normalizeBox, resizeBox, type Handle } from './box-edit.ts'
import styles from './on-image.module.css'

type BoxLayerProps = {
  readonly cell: MeasuredCell
  readonly box: Box
  /** Without this function the box cannot be changed. */
  readonly onChange?: (box: Box) => void
}

/**
 * The box that limits where the lesion may grow. It is drawn in pixels of the image, but its lines and handles have the
 * same width at any zoom.
 */
export function BoxLayer({ cell, box, onChange }: BoxLayerProps) {
  const group = useRef<SVGGElement>(null)
  useLayoutEffect(() => {
    const follow = () => {
      const matrix = matrixOfImage(cellView(cell.viewportId))
      group.current!.setAttribute('transform', matrix ? `matrix(${matrix.join()})` : 'scale(0)')
    }
    follow()
    return followPictures(cell.viewportId, follow)
  }, [cell])

  useLayoutEffect(() => placeTextsOf(cell.viewportId, {
    drawings() {
      const view = cellView(cell.viewportId)
      const { x0, y0, x1, y1 } = box
      const corners = ([[x0, y0], [x1, y0], [x1, y1], [x0, y1]] as const).flatMap((corner) => {
        const place = view?.placeOfPixel(...corner)
        return place ? [place] : []
      })
      return [{ id: 'limit box', lines: lineAround(corners).lines, regions: [] }]
    },
    isInPictures: false,
  }), [cell, box])

  const ordered = normalizeBox(box)
  const { x0, y0, x1, y1 } = ordered
  const sides = { x: x0, y: y0, width: x1 - x0, height: y1 - y0 }
  const drag = useDrag(cell, (changed) => onChange?.(changed))
  return (
    <svg aria-hidden data-qa="limit-box" className={styles.layer}>
      <g ref={group}>
        <rect {...sides} className={styles.box} />
        {onChange && <rect {...sides} className={styles.inside} {...drag(ordered)} />}
        {onChange && (
          <g className={styles.handles} {...drag(ordered, true)}>
            {HANDLES.map((handle) => {
              const [x, y] = handlePoint(ordered, handle)
              return (
                <g key={handle}>
                  <path d={`M${x} ${y}h0`} className={styles.reach} />
                  <path d={`M${x} ${y}h0`} className={styles.rim} />
                  <path d={`M${x} ${y}h0`} />
                </g>
              )
            })}
          </g>
        )}
      </g>
    </svg>
  )
}

/** Moves or resizes the box with the left button. The other buttons and the wheel stay with the tools. */
function useDrag(cell: MeasuredCell, onChange: (box: Box) => void) {
  const drag = useRef<{ readonly from: Box; readonly start: Point2; readonly handle: Handle | undefined } | null>(null)
  const giveUp = useEffectEvent(() => {
    if (drag.current) onChange(drag.current.from)
    drag.current = null
  })
  useEffect(() => {
    // Two fingers zoom, wherever the second one comes down.
    const hear = ({ isPrimary }: globalThis.PointerEvent) => isPrimary || giveUp()
    window.addEventListener('pointerdown', hear, true)
    return () => window.removeEventListener('pointerdown', hear, true)
  }, [])
  /** The handles of a small box overlap on screen, so the one that is drawn last must not take the presses on the others. */
  const handleAt = (box: Box, at: Point2) => nearestHandle(box, at, (point) => cellView(cell.viewportId)!.placeOfPixel(...point)!)
  return (box: Box, isByHandle = false) => ({
    onPointerDown(event: PointerEvent) {
      const place = placeAt(cell, event)
      if (event.button !== 0 || !event.isPrimary || !place) return
      takePress(event, event.currentTarget)
      drag.current = { from: box, start: place.at, handle: isByHandle ? handleAt(box, place.at) : undefined }
    },
    onPointerMove(event: PointerEvent<SVGElement>) {
      const place = placeAt(cell, event)
      if (!place) return
      if (!drag.current) {
        if (isByHandle) event.currentTarget.style.setProperty('--cursor', `${handleAt(box, place.at)}-resize`)
        return
      }
      const { from, start, handle } = drag.current
      const changed = handle ? resizeBox(from, handle, place.at) : moveBox(from, [place.at[0] - start[0], place.at[1] - start[1]])
      onChange(clampBox(changed, place.image))
    },
    onLostPointerCapture() {
      drag.current = null
    },
  })
}
