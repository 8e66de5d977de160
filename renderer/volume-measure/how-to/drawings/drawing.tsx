import { createContext, use, useLayoutEffect, useRef, type ReactNode } from 'react'
import styles from './drawings.module.css'
import { BEGIN, CYCLE, FADING } from './moving.tsx'
import { runCycle } from './run-cycle.ts'

/** If true, drawings do not move and show the end of their cycle. */
export const Still = createContext(false)

type DrawingProps = {
  /** The duration of one cycle. */
  readonly seconds: number
  readonly on: 'slice' | 'stack' | 'page'
  /** The part of the drawing that does not change. */
  readonly picture: ReactNode
  /** The part that moves. */
  readonly children: ReactNode
}

/** An animated drawing, as large as its box. It only moves while it is in sight. */
export function Drawing({ seconds, on, picture, children }: DrawingProps) {
  const svg = useRef<SVGSVGElement>(null)
  const done = useRef<SVGGElement>(null)
  const isStill = use(Still)

  useLayoutEffect(() => {
    const fading = done.current!.animate(FADING, CYCLE)
    return () => fading.cancel()
  }, [])

  useLayoutEffect(() => {
    const animations = svg.current!.getAnimations({ subtree: true })
    const showAt = (part: number) => {
      for (const animation of animations) animation.currentTime = part * 1000
    }
    for (const animation of animations) animation.pause()
    showAt(isStill ? 1 : BEGIN)
    if (isStill) return undefined
    let stop = () => {}
    const observer = new IntersectionObserver((entries) => {
      const { isIntersecting, boundingClientRect } = entries.at(-1)!
      stop()
      stop = isIntersecting ? runCycle(seconds, boundingClientRect.width, BEGIN, showAt) : () => {}
    })
    observer.observe(svg.current!)
    return () => {
      observer.disconnect()
      stop()
    }
  }, [isStill, seconds])

  return (
    <span className={styles.drawing}>
      <svg ref={svg} viewBox="0 0 200 200" aria-hidden className={styles[on]}>
        {picture}
        <g ref={done}>{children}</g>
      </svg>
    </span>
  )
}
