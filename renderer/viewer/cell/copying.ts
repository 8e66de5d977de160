/** Exports draw the pictures of cells. They know the viewer, not the other way round, so they come forward here. */
import type { Cell } from './cell.ts'

type Copying = {
  /** Of the active cell. The user hears how it went. */
  copyImage(): Promise<void>
  /** As it is on screen, with its measurements and without its patient. Answers whether it is in the clipboard. */
  copyPicture(cell: Cell): Promise<boolean>
}

let provided: Copying | undefined

export function provideCopying(copying: Copying): void {
  provided = copying
}

export const copyImage = async (): Promise<void> => provided?.copyImage()
export const copyPicture = async (cell: Cell): Promise<boolean> => (await provided?.copyPicture(cell)) ?? false
