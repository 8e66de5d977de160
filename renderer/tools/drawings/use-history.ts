import { useStore } from 'zustand'
import { useKeys } from '../../ui/index.ts'
import { canTurn, history, turn } from './drawings.ts'

export const undoDrawing = (): boolean => turn('undo')
export const redoDrawing = (): boolean => turn('redo')

/** For the buttons that do it. */
export function useHistory(): { readonly canUndo: boolean; readonly canRedo: boolean } {
  useStore(history)
  return { canUndo: canTurn('undo'), canRedo: canTurn('redo') }
}

/** Once per window. */
export function useHistoryKeys(): void {
  useKeys('window', { undo: () => void undoDrawing(), redo: () => void redoDrawing() })
}
