import { cache } from '@cornerstonejs/core'
import { numbersOf, textOf, type ImageHeader } from './header-values.ts'
import { headerOfImage } from './image-header.ts'
import type { ImageId } from './image-id.ts'
import { firstItem } from './lookup-table.ts'
import { modalityMappingOf } from './modality-mapping.ts'

/** Stands for numbers that nobody has converted: they are as the file stores them. */
export const RAW = 'raw'

/** The words with which files name their units, where people write them otherwise. */
const WRITTEN: Readonly<Record<string, string>> = {
  // "Unspecified". Many a file of ordinary Hounsfield units says so too.
  US: '',
  RAW: '',
  HU: 'HU',
  GML: 'g/ml',
  BQML: 'Bq/ml',
  // These files hold the thousandfold.
  OD: 'mOD',
  MGML: 'mg/ml',
  Z_EFF: 'Zeff',
  PCT: '%',
  GY: 'Gy',
  RELATIVE: '',
  NORMALIZED: '',
}

/** Hounsfield's name, as files spell it. */
const HOUNSFIELD = /\bhou?nd?s?field/i

const written = (word: unknown): string => {
  const text = textOf(word)
  return HOUNSFIELD.test(text) ? 'HU' : (WRITTEN[text.toUpperCase()] ?? text)
}

function isConverted(header: ImageHeader): boolean {
  const { slope, intercept, table } = modalityMappingOf(header)
  return slope !== 1 || intercept !== 0 || table !== undefined
}

const SECONDARY_CAPTURE = /^1\.2\.840\.10008\.5\.1\.4\.1\.1\.7(\.\d)?$/

/** Whether the image was taken off a screen, a film or a page. Some programs store such pictures as images of the scanner. */
export const isCapture = ({ SOPClassUID, ConversionType, ImageType, RescaleIntercept }: ImageHeader): boolean =>
  SECONDARY_CAPTURE.test(textOf(SOPClassUID)) ||
  (RescaleIntercept === undefined && (textOf(ConversionType) !== '' || /SCREEN/i.test(String(ImageType))))

/** Whether the file says that its numbers stand for something else, such as the flow of blood. */
function isOtherQuantity(header: ImageHeader): boolean {
  // The header of a frame holds the unit itself.
  const mapping = firstItem(header.RealWorldValueMappingSequence) ?? header
  const unit = firstItem(mapping.MeasurementUnitsCodeSequence)
  const name = `${textOf(unit?.CodeValue)} ${textOf(unit?.CodeMeaning)}`
  return unit !== undefined && !HOUNSFIELD.test(name) && !/hnsf|^hu\b/i.test(name)
}

/**
 * Hounsfield units begin at -1000. Some dental scanners write greys from 0 on instead, in which soft tissue has about 1000.
 */
function beginsAtZero(header: ImageHeader): boolean {
  const { intercept, table } = modalityMappingOf(header)
  return numbersOf(header.PixelRepresentation)[0] === 0 && intercept >= 0 && !table
}

/** What the modality measures in where a file does not name its unit. */
const UNIT_OF_MODALITY: Readonly<Record<string, (header: ImageHeader) => string>> = {
  // Greys of a screen are no Hounsfield units, but captured slices may be, and are then converted like any others.
  CT: (header) => ((isCapture(header) && !isConverted(header)) || beginsAtZero(header) || isOtherQuantity(header) ? '' : 'HU'),
  PT: ({ Units }) => written(Units),
  RTDOSE: ({ DoseUnits }) => written(DoseUnits),
}

/** 256 greys, whatever the file calls them. Hounsfield units begin at -1000 and need more. */
const isOfBytes = (header: ImageHeader): boolean => !isConverted(header) && (numbersOf(header.BitsStored)[0] ?? 16) <= 8

/**
 * The unit of the values of an image, such as 'HU'. It is empty where the file has converted its numbers but does not say
 * into what. Colours are raw.
 */
export function valueUnitOf(imageId: ImageId): string {
  const header = headerOfImage(imageId)
  if (!header || cache.getImage(imageId)?.color) return RAW
  const unit = written(header.RescaleType) || UNIT_OF_MODALITY[textOf(header.Modality).toUpperCase()]?.(header)
  if (unit === 'HU' && isOfBytes(header)) return RAW
  return unit || (isConverted(header) ? '' : RAW)
}
