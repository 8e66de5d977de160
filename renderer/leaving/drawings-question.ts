/** The user may not want to be asked about drawings any more. Lesions and exports are asked about all the same. */
import { isMarked, mark, writeStored } from '../ui/index.ts'

const UNASKED_KEY = 'orvelle.leaving.drawingsUnasked'

export const asksAboutDrawings = (): boolean => !isMarked(UNASKED_KEY)
export const stopAskingAboutDrawings = (): void => void mark(UNASKED_KEY)
export const askAboutDrawingsAgain = (): void => void (asksAboutDrawings() || writeStored(UNASKED_KEY, ''))
