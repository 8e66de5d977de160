import { freeColor } from '../../lesions/index.ts'
import { allCells } from '../../session/index.ts'
import { allSaved } from './study-results.ts'

/**
 * A colour that tells the lesion from all others that may be seen with it: those of another date beside it, and the saved ones, with which
 * it is shown in 3-D later. The same colour would say that they are one.
 */
export function ownColor(lesionId: string): string {
  const begun = allCells().flatMap(({ lesions }) => lesions.getState().lesions).filter(({ id, kind }) => kind && id !== lesionId)
  return freeColor([...begun, ...allSaved()].map(({ color }) => color))
}
