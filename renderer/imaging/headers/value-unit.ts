import { cache } from '@cornerstonejs/core'
import { textOf, type ImageHeader } from './header-values.ts'
import { headerOfImage } from './image-header.ts'
import type { ImageId } from './image-id.ts'
import { modalityMappingOf } from './modality-mapping.ts'

/** Stands for numbers that nobody has converted: they are as the file stores them. */
export const RAW = 'raw'

/** The words with which files name their units, where people write them otherwise. */
const WRITTEN: Readonly<Record<string, string>> = {
  // "Unspecified". Many a file of ordinary Hounsfield units says so too.
  US: '',
  RAW: '',
  // These files hold the thousandfold.
  OD: 'mOD',
  MGML: 'mg/ml',
  Z_EFF: 'Zeff',
  PCT: '%',
  GY: 'Gy',
  RELATIVE: '',
}

const written = (word: unknown): string => {
  const text = textOf(word)
  return WRITTEN[text.toUpperCase()] ?? text
}

function isConverted(header: ImageHeader): boolean {
  const { slope, intercept, table } = modalityMappingOf(header)
  return slope !== 1 || intercept !== 0 || table !== undefined
}

const SECONDARY_CAPTURE = /^1\.2\.840\.10008\.5\.1\.4\.1\.1\.7(\.\d)?$/

/** Whether the image was taken off a screen, a film or a page. Some programs store such pictures as images of the scanner. */
const isCapture = ({ SOPClassUID, ConversionType, ImageType, RescaleIntercept }: ImageHeader): boolean =>
  SECONDARY_CAPTURE.test(textOf(SOPClassUID)) ||
  (RescaleIntercept === undefined && (textOf(ConversionType) !== '' || /SCREEN/i.test(String(ImageType))))

/** What the modality measures in where a file does not name its unit. */
const UNIT_OF_MODALITY: Readonly<Record<string, (header: ImageHeader) => string>> = {
  // Greys of a screen are no Hounsfield units, but captured slices may be, and are then converted like any others.
  CT: (header) => (isCapture(header) && !isConverted(header) ? '' : 'HU'),
  PT: ({ Units }) => written(Units),
  RTDOSE: ({ DoseUnits }) => written(DoseUnits),
}

/**
 * The unit of the values of an image, such as 'HU'. It is empty where the file has converted its numbers but does not say
 * into what. Colours are raw.
 */
export function valueUnitOf(imageId: ImageId): string {
  const header = headerOfImage(imageId)
  if (!header || cache.getImage(imageId)?.color) return RAW
  const unit = written(header.RescaleType) || UNIT_OF_MODALITY[textOf(header.Modality).toUpperCase()]?.(header)
  return unit || (isConverted(header) ? '' : RAW)
}
