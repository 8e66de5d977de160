import { eachItem, firstItem, type DicomDataSet } from '#shared/dicom-data-set.ts'
import { getString } from '#shared/dicom-values.ts'
import { MAX_GSPS_REFERENCED_IMAGES } from '#shared/limits.ts'

const REFERENCED_IMAGES = 0x00081140
const REFERENCED_INSTANCE = 0x00081155
const REFERENCED_FRAMES = 0x00081160

/** What is said of a file while it is read, and what it may still take. */
export type Reading = { partial: boolean; truncated: boolean; images: number }

/** The images that an item is about, none for all; nothing when the item names images but not one that could be found. */
export function referencedImages(item: DicomDataSet, reading: Reading): readonly string[] | undefined {
  if (!firstItem(item, REFERENCED_IMAGES)) return []
  const uids: string[] = []
  for (const image of eachItem(item, REFERENCED_IMAGES)) {
    if (reading.images === MAX_GSPS_REFERENCED_IMAGES) {
      reading.truncated = true
      return uids.length > 0 ? uids : undefined
    }
    // It then holds for the other frames too.
    if (getString(image, REFERENCED_FRAMES)) reading.partial = true
    const uid = getString(image, REFERENCED_INSTANCE)
    if (!uid) continue
    uids.push(uid)
    reading.images++
  }
  if (uids.length > 0) return uids
  reading.partial = true
  return undefined
}
