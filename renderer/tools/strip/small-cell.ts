import { useLayoutEffect, useState, type RefObject } from 'react'
import { followSizes } from '../../ui/index.ts'

type Size = { readonly width: number; readonly height: number }

/** In a cell with less width or height than this, a wide tool strip would cover too much of the image. */
const ENTER: Size = { width: 700, height: 480 }
/** A small cell must grow beyond this size to count as large, so that the strip does not flicker while a window is resized. */
const EXIT: Size = { width: 740, height: 520 }

export function isSmallCell(wasSmall: boolean, { width, height }: Size): boolean {
  const least = wasSmall ? EXIT : ENTER
  return wasSmall ? width <= least.width || height <= least.height : width < least.width || height < least.height
}

/** Whether the cell is small. The cell is the element that the strip stands in. */
export function useSmallCell(strip: RefObject<HTMLElement | null>): boolean {
  const [isSmall, setSmall] = useState(false)
  useLayoutEffect(() => {
    const cell = strip.current?.parentElement
    if (!cell) return undefined
    const measure = () => setSmall((was) => isSmallCell(was, { width: cell.clientWidth, height: cell.clientHeight }))
    measure()
    return followSizes([cell], measure)
  }, [strip])
  return isSmall
}
