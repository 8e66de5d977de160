import { isDialogOpen, isTypingTarget } from '../../ui/index.ts'

type PhaseDirection = 'next' | 'previous'

/** Alt+Left and Alt+Right, and only those: with more keys held they mean something else. */
export function matchPhaseShortcut(event: KeyboardEvent): PhaseDirection | undefined {
  if (!event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return undefined
  if (isTypingTarget(event.target) || isDialogOpen()) return undefined
  if (event.code === 'ArrowRight') return 'next'
  if (event.code === 'ArrowLeft') return 'previous'
  return undefined
}
