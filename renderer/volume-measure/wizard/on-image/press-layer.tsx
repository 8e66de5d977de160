import { useRef, type PointerEvent } from 'react'
import { takePress } from '../../../imaging/index.ts'
import styles from './on-image.module.css'

type PressLayerProps = {
  readonly cursor: 'picks' | 'draws'
  readonly onDown?: (event: PointerEvent) => void
  /** Called only while the left button is down. */
  readonly onMove?: (event: PointerEvent) => void
  readonly onUp: (event: PointerEvent) => void
}

/**
 * An invisible layer over the image that takes presses of the left button. The other buttons and the wheel still reach
 * the tools.
 */
export function PressLayer({ cursor, onDown, onMove, onUp }: PressLayerProps) {
  /** The pointer that draws or picks. None once a second finger has come down, since two zoom. */
  const held = useRef<number>(undefined)
  return (
    <div
      className={`${styles.layer} ${styles.press} ${styles[cursor]}`}
      onPointerDown={(event) => {
        if (event.button !== 0) return
        held.current = event.isPrimary ? event.pointerId : undefined
        if (!event.isPrimary) return
        takePress(event, event.currentTarget)
        onDown?.(event)
      }}
      onPointerMove={(event) => held.current === event.pointerId && event.currentTarget.hasPointerCapture(event.pointerId) && onMove?.(event)}
      onPointerUp={(event) => held.current === event.pointerId && event.button === 0 && onUp(event)}
    />
  )
}
