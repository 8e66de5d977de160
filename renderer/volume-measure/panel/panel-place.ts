/** Places the panel in the upper right corner of its cell, or where the user has dragged it. */
import { useLayoutEffect, useRef, useState, type PointerEvent, type RefObject } from 'react'
import { followSizes } from '../../ui/index.ts'
import {
  CELL_FLOAT_INSET_PX, CELL_FLOAT_RIGHT_INSET_PX, LEAST_HEIGHT_PX, measureBottomBarsClearance, volumePanelUiScale, volumePanelWidthForCell,
} from '../float/cell-float.ts'

export type Offset = { readonly x: number; readonly y: number }
type Edges = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>

/** Keeps the panel within its cell. */
function keptInCell({ x, y }: Offset, panel: Edges, cell: Edges): Offset {
  return {
    x: x + Math.max(0, cell.left - panel.left) - Math.max(0, panel.right - cell.right),
    y: y + Math.max(0, cell.top - panel.top) - Math.max(0, panel.bottom - cell.bottom),
  }
}

type Room = { readonly width: number; readonly height: number }

/** The offset that keeps a panel in a cell that has become smaller since the panel was dragged. */
function offsetInCell({ x, y }: Offset, panel: { readonly width: number; readonly right: number }, cell: Room): Offset {
  const [left, low] = [panel.width + panel.right - cell.width, cell.height - CELL_FLOAT_INSET_PX - LEAST_HEIGHT_PX]
  return { x: Math.max(Math.min(0, left), x), y: Math.min(Math.max(0, low), y) }
}

const roomIn = (cell: HTMLElement) => ({
  width: cell.clientWidth,
  height: cell.clientHeight,
  barsHeight: measureBottomBarsClearance(cell),
  scale: volumePanelUiScale(),
})

export function usePanelPlace(cell: HTMLElement, panel: RefObject<HTMLElement | null>, offset: Offset, setOffset: (offset: Offset) => void) {
  // In a room without a size, the step that is open would scroll to the top of a low panel, and stay there.
  const [room, setRoom] = useState(() => roomIn(cell))
  const drag = useRef<{ readonly from: Offset; readonly offset: Offset; readonly panel: Edges } | null>(null)
  useLayoutEffect(() => {
    const measure = () => setRoom(roomIn(cell))
    measure()
    const bars = cell.querySelector('[data-qa="viewport-bottom-bars"]')
    const unfollow = followSizes(bars ? [cell, bars] : [cell], measure)
    window.addEventListener('resize', measure)
    return () => {
      unfollow()
      window.removeEventListener('resize', measure)
    }
  }, [cell])
  // In a very narrow cell, the panel lies on the slider for the slices. Otherwise its left half would be cut off.
  const width = Math.min(volumePanelWidthForCell(room.width) * room.scale, room.width)
  const right = Math.min(CELL_FLOAT_RIGHT_INSET_PX, room.width - width)
  const place = offsetInCell(offset, { width, right }, room)
  const maxHeight = Math.max(LEAST_HEIGHT_PX, room.height - CELL_FLOAT_INSET_PX - room.barsHeight - Math.max(0, place.y))

  const end = () => {
    drag.current = null
  }
  return {
    place,
    size: { width, right, maxHeight, scale: room.scale },
    handle: {
      onPointerDown(event: PointerEvent<HTMLElement>) {
        if (event.button !== 0 || (event.target as Element).closest('button') || !panel.current) return
        event.currentTarget.setPointerCapture(event.pointerId)
        const { left, top, right, bottom } = panel.current.getBoundingClientRect()
        drag.current = { from: { x: event.clientX, y: event.clientY }, offset: place, panel: { left, top, right, bottom } }
      },
      onPointerMove({ clientX, clientY }: PointerEvent) {
        if (!drag.current) return
        const { from, offset: before, panel: edges } = drag.current
        const [dx, dy] = [clientX - from.x, clientY - from.y]
        const moved = { left: edges.left + dx, right: edges.right + dx, top: edges.top + dy, bottom: edges.bottom + dy }
        setOffset(keptInCell({ x: before.x + dx, y: before.y + dy }, moved, cell.getBoundingClientRect()))
      },
      onLostPointerCapture: end,
    },
  }
}
