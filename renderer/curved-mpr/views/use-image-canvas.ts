import { useEffect, useEffectEvent, useLayoutEffect, useRef, type RefObject } from 'react'
import { followDisplayScale } from '../../ui/index.ts'

/** A canvas that is drawn with every change of what it shows, and with every change of its own size. */
export function useImageCanvas(draw: (canvas: HTMLCanvasElement) => void): RefObject<HTMLCanvasElement | null> {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    if (canvas.current) draw(canvas.current)
  })
  const redraw = useEffectEvent(() => void (canvas.current && draw(canvas.current)))
  useEffect(() => {
    const observer = new ResizeObserver(() => redraw())
    if (canvas.current) observer.observe(canvas.current)
    const unfollow = followDisplayScale(() => redraw())
    return () => {
      observer.disconnect()
      unfollow()
    }
  }, [])
  return canvas
}
