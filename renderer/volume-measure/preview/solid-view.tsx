import { useEffectEvent, useLayoutEffect, useRef } from 'react'
import { followSizes } from '../../ui/index.ts'
import type { Projection } from './projection.ts'
import { createPainter, type Painter, type Scene } from './surface-painter.ts'
import styles from './lesion-preview.module.css'

type SolidViewProps = { readonly scene: Scene; readonly projection: Projection; readonly onFailure: (error: unknown) => void }

/** Draws the surfaces of lesions with WebGL. Calls `onFailure` if that is not available or stops working. */
export function SolidView({ scene, projection, onFailure }: SolidViewProps) {
  const container = useRef<HTMLDivElement>(null)
  const painter = useRef<Painter>(undefined)
  const fail = useEffectEvent(onFailure)
  const draw = useEffectEvent(() => painter.current?.draw(scene, projection))
  useLayoutEffect(() => {
    // The canvas is made anew each time, since one that has released its context never gets another.
    const canvas = document.createElement('canvas')
    container.current!.replaceChildren(canvas)
    let unfollow = () => {}
    try {
      painter.current = createPainter(canvas, () => fail(new Error('webgl_context_lost')))
      unfollow = followSizes([canvas], () => {
        canvas.width = canvas.clientWidth * devicePixelRatio
        canvas.height = canvas.clientHeight * devicePixelRatio
        draw()
      })
    } catch (error) {
      fail(error)
    }
    return () => {
      unfollow()
      painter.current?.end()
      painter.current = undefined
    }
  }, [])
  useLayoutEffect(() => painter.current?.draw(scene, projection), [scene, projection])
  return <div ref={container} aria-hidden className={styles.solid} />
}
