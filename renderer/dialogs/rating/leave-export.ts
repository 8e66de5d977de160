/** Asks before the window closes while an export runs. */
import { createStore } from 'zustand/vanilla'
import { grid } from '../../session/index.ts'

type Question = { readonly close: () => void; readonly stay: () => void }

export const leaveExport = createStore((): { readonly question: Question | null } => ({ question: null }))

/**
 * Calls `close` at once if no export runs, and otherwise `close` or `stay` as the user answers. If the export ends first,
 * the window stays open, because the user may be reading how it has ended.
 */
export function askToLeaveExport(close: () => void, stay: () => void): void {
  if (!grid.getState().isExporting) return close()
  const answerWith = (answer: () => void) => () => {
    stopWaiting()
    leaveExport.setState({ question: null })
    answer()
  }
  const question = { close: answerWith(close), stay: answerWith(stay) }
  const stopWaiting = grid.subscribe(({ isExporting }) => isExporting || question.stay())
  leaveExport.setState({ question })
}
