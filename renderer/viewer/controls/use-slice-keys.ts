import { useEffect, useEffectEvent, useState } from 'react'
import { isDialogOpen, isTypingTarget } from '../../ui/index.ts'
import { sliceFromKey } from './slice-position.ts'
import { createSliceStepHold } from './slice-step-hold.ts'
import type { StackCell } from '../cell/stack-cell.ts'

/** These use the arrow keys themselves. */
const ARROW_USERS = '[role="menu"], [role="listbox"], [role="tree"], [role="grid"], [role="tablist"], [role="slider"], input'

/** Up, Down, the page keys, Home and End move through the active cell's stack; a held key steps evenly. */
export function useSliceKeys(enabled: boolean, { image, aimedSlice, showSlice }: StackCell): void {
  const [hold] = useState(createSliceStepHold)
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return
    if (isTypingTarget(event.target) || isDialogOpen()) return
    if (event.target instanceof Element && event.target.closest(ARROW_USERS)) return
    const { key } = event
    if (sliceFromKey(key, 1, 1) === undefined) return
    event.preventDefault()
    if (event.repeat) return
    hold.start(() => {
      const from = aimedSlice()
      const to = sliceFromKey(key, from, image.getState().sliceTotal) ?? from
      if (to !== from) showSlice(to)
      return to !== from
    })
  })

  useEffect(() => {
    if (!enabled) return
    const end = new AbortController()
    const { signal } = end
    window.addEventListener('keydown', (event) => onKeyDown(event), { signal })
    window.addEventListener('keyup', hold.stop, { signal })
    window.addEventListener('blur', hold.stop, { signal })
    return () => {
      end.abort()
      hold.stop()
    }
  }, [enabled, hold])
}
