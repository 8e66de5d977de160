import { createContext, type RefObject } from 'react'

/** The dialog that a component stands in. Shortcuts work in the topmost dialog only; those of the page beneath it are off. */
export const OwnDialog = createContext<RefObject<HTMLDialogElement | null> | null>(null)

export function topDialog(): HTMLDialogElement | null {
  return [...document.querySelectorAll<HTMLDialogElement>('dialog:modal')].at(-1) ?? null
}
