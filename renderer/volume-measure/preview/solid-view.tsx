import { useEffectEvent, useLayoutEffect, useRef } from 'react'
import { followSizes } from '../../ui/index.ts'
import type { Projection } from './projection.ts'
import { createPainter, type Painter, type Scene } from './surface-painter.ts'
import styles from './lesion-preview.module.css'

type SolidViewProps = { readonly scene: Scene; readonly projection: Projection; readonly onFailure: (error: unknown) => void }

/** Fills its place with a picture of surfaces. Without graphics, or once they are lost, somebody else has to draw. */
export function SolidView({ scene, projection, onFailure }: SolidViewProps) {
  const container = useRef<HTMLDivElement>(null)
  const painter = useRef<Painter>(undefined)
  const fail = useEffectEvent(onFailure)
  const draw = useEffectEvent(() => painter.current?.draw(scene, projection))
  useLayoutEffect(() => {
    // A canvas that has given its context back never gets another one.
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
