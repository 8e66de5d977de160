import { useRef, useState, type KeyboardEvent, type PointerEvent, type ReactNode } from 'react'
import { distanceInView } from '#shared/geometry/view-place.ts'
import styles from './lesion-preview.module.css'

/** The angles in radians for each px of pointer movement and for each press of an arrow key. */
const TURN = 0.01
const TURN_BY_KEY = 0.15
/** A press counts as a click if the pointer has moved less than this many px. */
const CLICK_WITHIN = 4

const ARROWS: Readonly<Record<string, readonly [right: number, down: number]>> = {
  ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1],
}

type TurningViewProps<Pose> = {
  readonly label: string
  /** How the content is turned at first. */
  readonly first: Pose
  /** Turns the content by these angles, to the right and towards the viewer. */
  readonly turnedBy: (before: Pose, toRight: number, toViewer: number) => Pose
  /** The coordinates go from -1 to 1, to the right and up. */
  readonly onClick?: (x: number, y: number, pose: Pose) => void
  readonly children: (pose: Pose) => ReactNode
}

/** A square whose content can be turned with the pointer or the arrow keys. */
export function TurningView<Pose extends object>({ label, first, turnedBy, onClick, children }: TurningViewProps<Pose>) {
  const [pose, setPose] = useState(first)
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
    setPose((before) => turnedBy(before, (clientX - last[0]) * TURN, (clientY - last[1]) * TURN))
  }
  const release = ({ currentTarget, clientX, clientY }: PointerEvent<HTMLElement>) => {
    const start = drag.current?.start
    drag.current = undefined
    if (!start || distanceInView(start, [clientX, clientY]) >= CLICK_WITHIN) return
    const { left, top, width, height } = currentTarget.getBoundingClientRect()
    onClick?.(((clientX - left) / width) * 2 - 1, 1 - ((clientY - top) / height) * 2, pose)
  }
  const turn = (event: KeyboardEvent) => {
    const way = ARROWS[event.key]
    if (!way) return
    event.preventDefault()
    setPose((before) => turnedBy(before, way[0] * TURN_BY_KEY, way[1] * TURN_BY_KEY))
  }

  return (
    <div
      tabIndex={0} role="img" data-first-stop aria-label={label} className={styles.view}
      onPointerDown={press} onPointerMove={move} onPointerUp={release} onLostPointerCapture={() => (drag.current = undefined)} onKeyDown={turn}
    >
      {children(pose)}
    </div>
  )
}
