/**
 * Properties for a group of buttons of which one is chosen. The group is a single stop of the Tab key, and the arrow
 * keys move on and choose within it.
 */
import type { KeyboardEvent } from 'react'

const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }

function moveOn({ key, target, currentTarget }: KeyboardEvent<HTMLElement>): void {
  const radios = [...currentTarget.querySelectorAll<HTMLElement>('[role="radio"]')]
  const index = radios.indexOf(target as HTMLElement)
  const step = STEPS[key]
  if (!step || index === -1) return
  const next = radios[(index + step + radios.length) % radios.length]
  next?.focus()
  next?.click()
}

export const radioGroup = (label: string) => ({ role: 'radiogroup', 'aria-label': label, onKeyDown: moveOn }) as const

/** Where no button of a group is chosen yet, one has `isStop` set, so that the Tab key reaches the group. */
export const radio = (isChosen: boolean, isStop = isChosen) =>
  ({ type: 'button', role: 'radio', 'aria-checked': isChosen, tabIndex: isStop ? 0 : -1 }) as const
