/** Groups of buttons of which one is chosen: a single stop of the Tab key, within which the arrows move on and choose. */
import type { KeyboardEvent } from 'react'

const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }

function moveOn({ key, target, currentTarget }: KeyboardEvent<HTMLElement>): void {
  const radios = [...currentTarget.querySelectorAll<HTMLElement>('[role="radio"]')]
  const place = radios.indexOf(target as HTMLElement)
  const step = STEPS[key]
  if (!step || place === -1) return
  const next = radios[(place + step + radios.length) % radios.length]
  next?.focus()
  next?.click()
}

export const radioGroup = (label: string) => ({ role: 'radiogroup', 'aria-label': label, onKeyDown: moveOn }) as const

/** `isStop`: of a group in which none is chosen yet, one must be reached all the same. */
export const radio = (isChosen: boolean, isStop = isChosen) =>
  ({ type: 'button', role: 'radio', 'aria-checked': isChosen, tabIndex: isStop ? 0 : -1 }) as const
