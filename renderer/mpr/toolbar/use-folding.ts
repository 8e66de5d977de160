import { useLayoutEffect, useRef, useState, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { foldFurther, UNFOLDED, type Folding } from './folding.ts'

const further = (folding: Folding, { scrollWidth, clientWidth }: HTMLElement) => foldFurther(folding, scrollWidth, clientWidth)

/**
 * Folds the toolbar as far as its window makes it necessary. Each step is drawn and measured before the user sees it.
 * `contents` must change whenever the toolbar gets other buttons or texts.
 */
export function useFolding(contents: string): { readonly toolbar: RefObject<HTMLElement | null>; readonly folding: Folding } {
  const toolbar = useRef<HTMLElement>(null)
  const [folding, setFolding] = useState(UNFOLDED)
  const [measured, setMeasured] = useState(contents)
  if (measured !== contents) {
    setMeasured(contents)
    setFolding({ ...UNFOLDED })
  }
  useLayoutEffect(() => setFolding(further(folding, toolbar.current!)), [folding])
  useLayoutEffect(() => {
    let width = innerWidth
    const refold = () => {
      if (innerWidth === width) return
      width = innerWidth
      // What is folded may have room again. A new record, so that each step is measured anew.
      flushSync(() => setFolding((before) => (before.level > 0 ? { ...UNFOLDED } : further(before, toolbar.current!))))
    }
    window.addEventListener('resize', refold)
    return () => window.removeEventListener('resize', refold)
  }, [])
  return { toolbar, folding }
}
