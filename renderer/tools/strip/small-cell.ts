import { useLayoutEffect, useState, type RefObject } from 'react'
import { followSizes } from '../../ui/index.ts'

type Size = { readonly width: number; readonly height: number }

/** Below one of these the strip with its texts would cover the image; it returns only well above, so that it never flickers. */
const ENTER: Size = { width: 700, height: 480 }
const EXIT: Size = { width: 740, height: 520 }

export function isSmallCell(wasSmall: boolean, { width, height }: Size): boolean {
  const least = wasSmall ? EXIT : ENTER
  return wasSmall ? width <= least.width || height <= least.height : width < least.width || height < least.height
}

/** Of the element that the strip stands in. */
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
