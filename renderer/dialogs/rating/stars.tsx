/*
 * Draws five buttons as a radio group. The component holds no choice itself: `value` comes from
 * the caller, and a click reports the new count through `onChange`. With a value of 3 the first
 * three stars are marked as filled, but only the third equals the value.
 */
import { Star } from 'lucide-react'
import { radio, radioGroup } from '../../ui/index.ts'
import styles from './stars.module.css'

const STAR_VALUES = [1, 2, 3, 4, 5] as const

type StarsProps = {
  readonly label: string
  readonly nameOf: (count: number) => string
  readonly value: number | undefined
  readonly onChange: (stars: number) => void
}

/** A choice of one to five stars. The choice can be changed but not taken back. */
export function Stars({ label, nameOf, value = 0, onChange }: StarsProps) {
  // Without a choice `value` is 0, which no star equals. `value || 1` then singles out the first
  // star in its place.
  return (
    <div {...radioGroup(label)} className={styles.stars}>
      {STAR_VALUES.map((count) => (
        <button
          key={count}
          {...radio(count === value, count === (value || 1))}
          aria-label={nameOf(count)}
          data-filled={count <= value || undefined}
          onClick={() => onChange(count)}
          {...(count === 1 && { 'data-first-stop': true })}
        >
          <Star aria-hidden />
        </button>
      ))}
    </div>
  )
}
