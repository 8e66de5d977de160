/** A press that has closed a panel, or made another part of the window active, is spent: it does nothing else, unless the hand moves on. */
import { useEffect, useEffectEvent } from 'react'

/** For each open panel, whether a press beside it would do no more than close it. */
const openPanels = new Set<() => boolean>()

let isSpent = false

export const spendPress = (): void => void (isSpent = true)

/** Whether the last press is spent. */
export const isPressSpent = (): boolean => isSpent

// The window hears of a press before all that may close with it.
globalThis.window?.addEventListener('pointerdown', () => (isSpent = [...openPanels].some((onlyCloses) => onlyCloses())), true)

/** For a panel that closes at a press beside it. `onlyCloses` tells whether that press would do no more. */
export function useClosingPress(isOpen: boolean, onlyCloses: () => boolean = () => true): void {
  const ask = useEffectEvent(onlyCloses)
  useEffect(() => {
    if (!isOpen) return undefined
    const panel = () => ask()
    openPanels.add(panel)
    return () => void openPanels.delete(panel)
  }, [isOpen])
}
