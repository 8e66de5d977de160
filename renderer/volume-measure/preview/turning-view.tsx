import { useRef, useState, type KeyboardEvent, type PointerEvent, type ReactNode } from 'react'
import { distanceInView } from '#shared/geometry/view-place.ts'
import { FIRST_EYE, turnedBy, type Eye } from './projection.ts'
import styles from './lesion-preview.module.css'

/** The angles in radians for each px of pointer movement and for each press of an arrow key. */
const TURN = 0.01
const TURN_BY_KEY = 0.15
/** A press counts as a click if the pointer has moved less than this many px. */
const CLICK_WITHIN = 4

const ARROWS: Readonly<Record<string, readonly [right: number, down: number]>> = {
  ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1],
}

type TurningViewProps = {
  readonly label: string
  /** The coordinates go from -1 to 1, to the right and up. */
  readonly onClick: (x: number, y: number, eye: Eye) => void
  readonly children: (eye: Eye) => ReactNode
}

/** A square whose content can be turned with the pointer or the arrow keys. */
export function TurningView({ label, onClick, children }: TurningViewProps) {
  const [eye, setEye] = useState(FIRST_EYE)
  const drag = useRef<{ readonly start: readonly [number, number]; readonly last: readonly [number, number] }>(undefined)

  const press = ({ button, currentTarget, pointerId, clientX, clientY }: PointerEvent<HTMLElement>) => {
    if (button !== 0) return
    currentTarget.setPointerCapture(pointerId)
    drag.current = { start: [clientX, clientY], last: [clientX, clientY] }
  }
  const move = ({ clientX, clientY }: PointerEvent) => {
    if (!drag.current) return
    const { start, last } = drag.current
    drag.current = { start, last: [clientX, clientY] }
    setEye((before) => turnedBy(before, (clientX - last[0]) * TURN, (clientY - last[1]) * TURN))
  }
  const release = ({ currentTarget, clientX, clientY }: PointerEvent<HTMLElement>) => {
    const start = drag.current?.start
    drag.current = undefined
    if (!start || distanceInView(start, [clientX, clientY]) >= CLICK_WITHIN) return
    const { left, top, width, height } = currentTarget.getBoundingClientRect()
    onClick(((clientX - left) / width) * 2 - 1, 1 - ((clientY - top) / height) * 2, eye)
  }
  const turn = (event: KeyboardEvent) => {
    const way = ARROWS[event.key]
    if (!way) return
    event.preventDefault()
    setEye((before) => turnedBy(before, way[0] * TURN_BY_KEY, way[1] * TURN_BY_KEY))
  }

  return (
    <div
      tabIndex={0} role="img" data-first-stop aria-label={label} className={styles.view}
      onPointerDown={press} onPointerMove={move} onPointerUp={release} onPointerCancel={() => (drag.current = undefined)} onKeyDown={turn}
    >
      {children(eye)}
    </div>
  )
}
