/** Lets cells copy their pictures. The export draws these, and since the viewer may not import it, it registers itself here. */
import { createStore } from 'zustand/vanilla'
import type { Picture } from '../state/place.ts'
import type { Cell } from './cell.ts'

type Copying = {
  /** Copies the image of the active cell, and tells the user whether it worked. */
  copyImage(): Promise<void>
  /**
   * Copies the cell as it is on screen, with measurements but without the patient's data. Answers what there is to say about the picture,
   * which may be nothing. The answer is undefined if that fails, or if the cell shows another picture than the one that is wanted.
   */
  copyPicture(cell: Cell, wanted?: Picture): Promise<string | undefined>
}

let provided: Copying | undefined

export function provideCopying(copying: Copying): void {
  provided = copying
}

/** Whether the image of the active cell is on its way to the clipboard. */
export const isCopying = createStore(() => false)

export async function copyImage(): Promise<void> {
  if (isCopying.getState()) return
  isCopying.setState(true, true)
  try {
    await provided?.copyImage()
  } finally {
    isCopying.setState(false, true)
  }
}

export const copyPicture = async (cell: Cell, wanted?: Picture): Promise<string | undefined> => provided?.copyPicture(cell, wanted)
