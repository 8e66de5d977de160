/** Before a series leaves its cell: who measures on it is asked whether something would be lost. */
import { MAX_VIEWPORT_SLOTS } from '../../viewer/index.ts'

type VolumeLeaveGate = {
  isDirty(slots: readonly number[]): boolean
  /** Calls one of the two, or neither while the user has not answered. */
  prompt(slots: readonly number[], proceed: () => void, stay: () => void): void
}

export const ALL_SLOTS: readonly number[] = Array.from({ length: MAX_VIEWPORT_SLOTS }, (_, slot) => slot)

let gate: VolumeLeaveGate | undefined

/** Answers the function that takes it away again. */
export function registerVolumeLeaveGate(next: VolumeLeaveGate): () => void {
  gate = next
  return () => {
    if (gate === next) gate = undefined
  }
}

export const isVolumeLeaveDirty = (slots: readonly number[]): boolean => gate?.isDirty(slots) ?? false

/** Goes on at once where there is nothing to lose. */
export function runWithVolumeLeaveGate(slots: readonly number[], proceed: () => void, stay: () => void = () => {}): void {
  if (isVolumeLeaveDirty(slots)) gate?.prompt(slots, proceed, stay)
  else proceed()
}
