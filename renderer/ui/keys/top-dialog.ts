import { createContext, type RefObject } from 'react'

/** The dialog that a component stands in. Its shortcuts hold there, while those of the page beneath rest. */
export const OwnDialog = createContext<RefObject<HTMLDialogElement | null> | null>(null)

export function topDialog(): HTMLDialogElement | null {
  return [...document.querySelectorAll<HTMLDialogElement>('dialog:modal')].at(-1) ?? null
}
