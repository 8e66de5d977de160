import { useLayoutEffect, useRef, useState, type RefObject } from 'react'
import { followSizes } from '../../ui/index.ts'
import { findScrollParent } from '../float/cell-float.ts'
import { nextCompact, type Layout } from './next-compact.ts'

/**
 * Tells whether the drawing tools must be compact to fit into the panel without scrolling. The ref belongs to their
 * element.
 */
export function useCompact<Element extends HTMLElement>(): readonly [ref: RefObject<Element | null>, isCompact: boolean] {
  const ref = useRef<Element>(null)
  const [layout, setLayout] = useState<Layout>({ isCompact: false, fullHeight: 0 })
  useLayoutEffect(() => {
    const element = ref.current!
    const scroller = findScrollParent(element)
    if (!scroller) return undefined
    const measure = () => setLayout((now) => {
      const next = nextCompact(now, element.offsetHeight, scroller.clientHeight)
      return next.isCompact === now.isCompact && next.fullHeight === now.fullHeight ? now : next
    })
    measure()
    return followSizes([element, scroller], measure)
  }, [])
  return [ref, layout.isCompact]
}
