import { useEffect, useEffectEvent, useLayoutEffect, useRef, type ComponentProps } from 'react'
import { followSizes } from '../../ui/index.ts'

type ImageCanvasProps = ComponentProps<'canvas'> & { readonly draw: (canvas: HTMLCanvasElement) => void }

/** A canvas that is drawn again whenever its content or its size changes. */
export function ImageCanvas({ draw, ...rest }: ImageCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => draw(canvas.current!))
  const drawAgain = useEffectEvent(() => draw(canvas.current!))
  useEffect(() => {
    const element = canvas.current!
    const redraw = () => drawAgain()
    const unfollow = followSizes([element], redraw)
    // After the graphics process has crashed, the browser gives back an empty canvas.
    element.addEventListener('contextrestored', redraw)
    return () => {
      unfollow()
      element.removeEventListener('contextrestored', redraw)
    }
  }, [])
  return <canvas ref={canvas} {...rest} />
}
