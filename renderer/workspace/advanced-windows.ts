/** While an advanced window works on a series, the cells rest: their memory and graphics are its own. */
import { createStore } from 'zustand/vanilla'

export const workspacePause = createStore(() => ({ isPaused: false }))

export function resumeWorkspace(): void {
  workspacePause.setState({ isPaused: false })
}
