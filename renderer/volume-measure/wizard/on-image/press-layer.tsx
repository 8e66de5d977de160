import type { PointerEvent } from 'react'
import styles from './on-image.module.css'

type PressLayerProps = {
  readonly cursor: 'picks' | 'draws'
  readonly onDown?: (event: PointerEvent) => void
  /** Only while the button is down. */
  readonly onMove?: (event: PointerEvent) => void
  readonly onUp: (event: PointerEvent) => void
}

/** Lies over all that is on the image and takes the left button. The wheel and the other ones go on to the tools. */
export function PressLayer({ cursor, onDown, onMove, onUp }: PressLayerProps) {
  return (
    <div
      className={`${styles.layer} ${styles.press} ${styles[cursor]}`}
      onPointerDown={(event) => {
        if (event.button !== 0) return
        // Then the browser sends no mouse events, which are what the tools listen to.
        event.preventDefault()
        event.currentTarget.setPointerCapture(event.pointerId)
        onDown?.(event)
      }}
      onPointerMove={(event) => event.currentTarget.hasPointerCapture(event.pointerId) && onMove?.(event)}
      onPointerUp={(event) => event.button === 0 && onUp(event)}
    />
  )
}
