import { useLayoutEffect, useState, type CSSProperties } from 'react'
import { cellTopRightFixedStyle } from './cell-float.ts'

/**
 * The position of the cell's upper right corner as CSS variables. It follows the cell when that moves or changes its
 * size.
 */
export function useCellCorner(cell: Element | null): CSSProperties | undefined {
  const [corner, setCorner] = useState<CSSProperties>()
  useLayoutEffect(() => {
    if (!cell) return undefined
    const measure = () => {
      const { top, right, maxHeight } = cellTopRightFixedStyle(cell)
      setCorner({ '--top': `${top}px`, '--right': `${right}px`, '--max-height': `${maxHeight}px` } as CSSProperties)
    }
    const end = new AbortController()
    const size = new ResizeObserver(measure)
    size.observe(cell)
    window.addEventListener('resize', measure, { signal: end.signal })
    window.addEventListener('scroll', measure, { signal: end.signal, capture: true })
    return () => {
      end.abort()
      size.disconnect()
    }
  }, [cell])
  return cell ? corner : undefined
}
