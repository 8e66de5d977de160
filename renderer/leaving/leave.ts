/** What to call before the user loses sight of something for good. Each asks him first if he would lose work with it. */
import { holdsAny } from '#shared/windows/held-work.ts'
import type { Cell } from '../viewer/index.ts'
import { askToLeave, toAskAbout, type LesionsToSave } from './ask-to-leave.ts'

/** Answers the lesions that are lost with these cells, or with all of them. */
type FindLesions = (left?: readonly Cell[]) => LesionsToSave

let findLesions: FindLesions | undefined

/** Lets lesions be asked about. Answers the function that ends this. */
export function provideLesions(find: FindLesions): () => void {
  findLesions = find
  return () => {
    if (findLesions === find) findLesions = undefined
  }
}

/** Call before other series come into these cells, or the cells go out of sight. Their drawings stay with the images. */
export const leaveCells = (cells: readonly Cell[], proceed: () => void): void =>
  askToLeave({ left: 'lesions', lesions: findLesions?.(cells) }, proceed)

/** Call before the planes of MPR are built anew with other tissue in them. Their drawings end with them. */
export const leavePlanes = (proceed: () => void, stay: () => void): void => askToLeave({ left: 'planes' }, proceed, stay)

/** Call before the window for MPR, 3-D or curved MPR closes for another one. */
export const replaceAdvancedWindow = (proceed: () => void): void => askToLeave({ left: 'advancedWindow' }, proceed)

const all = (left: 'study' | 'window') => ({ left, lesions: findLesions?.() })

export const losesWithStudy = (): boolean => holdsAny(toAskAbout(all('study')))

/** Call before another source opens or the open one closes. The window for MPR, 3-D or curved MPR closes with it. */
export const leaveStudy = (proceed: () => void, stay?: () => void): void => askToLeave(all('study'), proceed, stay)

export const leaveWindow = (proceed: () => void, stay?: () => void): void => askToLeave(all('window'), proceed, stay)
