import { useStore } from 'zustand'
import { useKeys } from '../../ui/index.ts'
import { canReverse, history, reverse } from './drawings.ts'

export const undoDrawing = (): boolean => reverse('undo')
export const redoDrawing = (): boolean => reverse('redo')

/** For the buttons that do it. */
export function useHistory(): { readonly canUndo: boolean; readonly canRedo: boolean } {
  useStore(history)
  return { canUndo: canReverse('undo'), canRedo: canReverse('redo') }
}

/** Once per window. */
export function useHistoryKeys(): void {
  useKeys('window', { undo: () => void undoDrawing(), redo: () => void redoDrawing() })
}
