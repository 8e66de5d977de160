/** Before a series leaves its cell: who measures on it is asked whether something would be lost. */
import type { Cell } from '../../viewer/index.ts'

type VolumeLeaveGate = {
  isDirty(cells: readonly Cell[]): boolean
  /** Calls one of the two, or neither while the user has not answered. */
  prompt(cells: readonly Cell[], proceed: () => void, stay: () => void): void
}

let gate: VolumeLeaveGate | undefined

/** Answers the function that takes it away again. */
export function registerVolumeLeaveGate(next: VolumeLeaveGate): () => void {
  gate = next
  return () => {
    if (gate === next) gate = undefined
  }
}

export const isVolumeLeaveDirty = (cells: readonly Cell[]): boolean => gate?.isDirty(cells) ?? false

/** Goes on at once where there is nothing to lose. */
export function runWithVolumeLeaveGate(cells: readonly Cell[], proceed: () => void, stay: () => void = () => {}): void {
  if (isVolumeLeaveDirty(cells)) gate?.prompt(cells, proceed, stay)
  else proceed()
}
