/**
 * What the user has made in this page and cannot save, or has not saved yet. Each part of the page tells of its own. The host hears
 * whether there is anything, since it must ask the page before the window closes.
 */
import { useEffect } from 'react'
import { createStore } from 'zustand/vanilla'
import { allWork, type HeldWork, type WorkKind, WORK_KINDS } from '#shared/windows/held-work.ts'
import { followDrawnWork } from '../tools/index.ts'
import { endAll } from '../ui/index.ts'

export type Held = {
  readonly here: HeldWork
  /** What is in the window for MPR, 3-D or curved MPR that this window has opened. It closes with this one. */
  readonly inAdvancedWindow: HeldWork
  /** Set once the user has agreed to lose everything with the window. Whoever makes something new after that holds work again. */
  readonly isGivenUp: boolean
}

export const heldWork = createStore((): Held => ({ here: {}, inAdvancedWindow: {}, isGivenUp: false }))

/** Call with how much there is now. Kinds that the record does not have stay as they are. */
export function holdWork(now: HeldWork): void {
  heldWork.setState(({ here, isGivenUp }) => {
    const isMore = WORK_KINDS.some((kind) => (now[kind] ?? 0) > (here[kind] ?? 0))
    return { here: { ...here, ...now }, isGivenUp: isGivenUp && !isMore }
  })
}

/** Holds this much of one kind, for components that know of it. */
export function useHeldWork(kind: WorkKind, count: number): void {
  useEffect(() => holdWork({ [kind]: count }), [kind, count])
}

/** Call when the window was to close and does not. */
export const takeWorkBack = (): void => heldWork.setState({ isGivenUp: false })

/** Keeps the host informed. Answers the function that ends it. */
export function followHeldWork(): () => void {
  let told: string | undefined
  const tellHost = () => {
    const { here, inAdvancedWindow, isGivenUp } = heldWork.getState()
    const held = isGivenUp ? {} : allWork(here, inAdvancedWindow)
    const text = JSON.stringify(held)
    if (text !== told) void vexa.holdWork(held)
    told = text
  }
  tellHost()
  return endAll([
    heldWork.subscribe(tellHost),
    followDrawnWork(holdWork),
    vexa.onAdvancedWindowWork((inAdvancedWindow) => heldWork.setState({ inAdvancedWindow })),
    // A page that has failed cannot ask, and must not keep its window from closing.
    () => void vexa.holdWork({}),
  ])
}
