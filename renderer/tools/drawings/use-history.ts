import { useStore } from 'zustand'
import { useKeys } from '../../ui/index.ts'
import { canReverse, history, inHand, reverse } from './drawings.ts'

export const undoDrawing = (): boolean => reverse('undo')
export const redoDrawing = (): boolean => reverse('redo')

/** Tells the undo and redo buttons whether there is something to take back or to do again. */
export function useHistory(): { readonly canUndo: boolean; readonly canRedo: boolean } {
  useStore(history)
  useStore(inHand)
  return { canUndo: canReverse('undo'), canRedo: canReverse('redo') }
}

/** The keys for undo and redo. Each window needs them only once. */
export function useHistoryKeys(): void {
  useKeys('window', { undo: () => void undoDrawing(), redo: () => void redoDrawing() })
}
