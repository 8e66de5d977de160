/** How stored values become those of the modality: Hounsfield units, activity, dose. */
import { numbersOf, textOf, type ImageHeader } from './header-values.ts'
import { firstItem, lookupTable, type LookupTable } from './lookup-table.ts'

export type ModalityMapping = {
  readonly slope: number
  readonly intercept: number
  /** Gives each stored value its value of the modality. Where a file has one, slope and intercept do not count. */
  readonly table?: LookupTable
}

/** In angiography the table leads to the intensity of the X-rays and is not meant for the picture. */
const ANGIOGRAPHY = /^1\.2\.840\.10008\.5\.1\.4\.1\.1\.12\.[12]$/

export function modalityMappingOf(header: ImageHeader): ModalityMapping {
  const [slope = 1] = numbersOf(header.RescaleSlope)
  const [intercept = 0] = numbersOf(header.RescaleIntercept)
  const factor = (header.Modality === 'RTDOSE' && numbersOf(header.DoseGridScaling)[0]) || 1
  const item = ANGIOGRAPHY.test(textOf(header.SOPClassUID)) ? undefined : firstItem(header.ModalityLUTSequence)
  return {
    // A slope of 0 would make all pixels the same.
    slope: (slope || 1) * factor,
    intercept: intercept * factor,
    table: item && lookupTable(header, item.LUTDescriptor, item.LUTData, numbersOf(header.PixelRepresentation)[0] === 1),
  }
}
