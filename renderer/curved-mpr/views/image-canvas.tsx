import { useEffect, useEffectEvent, useLayoutEffect, useRef, type ComponentProps } from 'react'
import { followSizes } from '../../ui/index.ts'

type ImageCanvasProps = ComponentProps<'canvas'> & { readonly draw: (canvas: HTMLCanvasElement) => void }

/** Drawn with every change of what it shows, and with every change of its own size. */
export function ImageCanvas({ draw, ...rest }: ImageCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => draw(canvas.current!))
  const drawAgain = useEffectEvent(() => draw(canvas.current!))
  useEffect(() => {
    const element = canvas.current!
    const redraw = () => drawAgain()
    const unfollow = followSizes([element], redraw)
    // It comes back empty after the graphics process has ended.
    element.addEventListener('contextrestored', redraw)
    return () => {
      unfollow()
      element.removeEventListener('contextrestored', redraw)
    }
  }, [])
  return <canvas ref={canvas} {...rest} />
}
