import { useState } from 'react'
import { useKeys } from '../../ui/index.ts'
import { sliceFromKey } from './slice-position.ts'
import { createSliceStepHold } from './slice-step-hold.ts'
import type { Cell } from '../cell/cell.ts'

/** The arrow and page keys, Home and End scroll the active cell. A key that is held goes on at an even pace. */
export function useSliceKeys(enabled: boolean, { image, aimedSlice, showSlice }: Cell): void {
  const [hold] = useState(createSliceStepHold)
  const step = (key: string) => {
    const from = aimedSlice()
    const to = sliceFromKey(key, from, image.getState().sliceTotal) ?? from
    if (to !== from) showSlice(to)
    return to !== from
  }
  const slice = (key: string) => {
    hold.start(() => step(key))
    return hold.stop
  }
  useKeys('cell', { slice }, enabled)
}
