import { freeColor } from '../../lesions/index.ts'
import type { Measured } from '../measured/measured-cell.ts'
import { savedOf } from './study-results.ts'

/** A colour that tells the lesion from the others of the cell and from the saved ones, with which it is seen in 3-D later. */
export const ownColor = ({ lesions, series }: Pick<Measured, 'lesions' | 'series'>, lesionId: string): string =>
  freeColor([...lesions.filter(({ id }) => id !== lesionId), ...savedOf(series)].map(({ color }) => color))
