/*
 * Shows a single button that calls onExit when clicked.
 */
import { Button } from '../ui/index.ts'
import type { VolumeViewProps } from '../volume-window/index.ts'

export function MprToolbar({ onExit }: VolumeViewProps) {
  return <Button onClick={onExit}>Exit</Button>
}
