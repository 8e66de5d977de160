import { useEffect, useEffectEvent, useLayoutEffect, useRef, type ComponentProps } from 'react'
import { followSizes, keepDrawn } from '../../ui/index.ts'

type ImageCanvasProps = ComponentProps<'canvas'> & { readonly draw: (canvas: HTMLCanvasElement) => void }

/** A canvas that is drawn again whenever its content or its size changes. */
export function ImageCanvas({ draw, ...rest }: ImageCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => keepDrawn(canvas.current!, draw))
  const drawAgain = useEffectEvent(() => draw(canvas.current!))
  useEffect(() => followSizes([canvas.current!], () => drawAgain()), [])
  return <canvas ref={canvas} {...rest} />
}
