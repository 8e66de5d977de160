import { textOf } from './header-values.ts'
import { headerOfImage } from './image-header.ts'
import type { ImageId } from './image-id.ts'
import { isCapture } from './value-unit.ts'

/** Ultrasound machines and endoscopes write the patient's name into the image itself. */
const NAMING_MODALITIES = new Set(['US', 'IVUS', 'ES'])

/** Whether a name may stand in the pixels of the image, from where no export removes it. */
export function mayShowName(imageId: ImageId): boolean {
  const header = headerOfImage(imageId)
  if (!header) return false
  return NAMING_MODALITIES.has(textOf(header.Modality).toUpperCase()) || textOf(header.BurnedInAnnotation).toUpperCase() === 'YES' || isCapture(header)
}
