/** Before a series leaves its cell, the user is asked what becomes of measurements on it that are not saved. */
import type { Cell } from '../../viewer/index.ts'

type VolumeLeaveGate = {
  /** Whether one of the cells has measurements that are not saved. */
  isDirty(cells: readonly Cell[]): boolean
  /** Asks the user, and calls `proceed` or `stay` once he has answered. */
  prompt(cells: readonly Cell[], proceed: () => void, stay: () => void): void
  /** The same before the window closes. Then measurements are lost that are only kept as long as it is open. */
  promptBeforeClosing(proceed: () => void, stay: () => void): void
}

let gate: VolumeLeaveGate | undefined

/** Sets the gate. Answers the function that removes it. */
export function registerVolumeLeaveGate(next: VolumeLeaveGate): () => void {
  gate = next
  return () => {
    if (gate === next) gate = undefined
  }
}

export const isVolumeLeaveDirty = (cells: readonly Cell[]): boolean => gate?.isDirty(cells) ?? false

/** Calls `proceed` at once if nothing would be lost, and otherwise only if the user agrees. */
export function runWithVolumeLeaveGate(cells: readonly Cell[], proceed: () => void, stay: () => void = () => {}): void {
  if (isVolumeLeaveDirty(cells)) gate?.prompt(cells, proceed, stay)
  else proceed()
}

/** Calls `proceed` at once if nothing would be lost with the window, and otherwise only if the user agrees. */
export function runBeforeClosing(proceed: () => void, stay: () => void = () => {}): void {
  if (gate) gate.promptBeforeClosing(proceed, stay)
  else proceed()
}
