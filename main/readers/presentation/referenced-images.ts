import { eachItem, firstItem, type DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { getNumberArray, getString } from '#shared/dicom/dicom-values.ts'
import { MAX_GSPS_REFERENCED_IMAGES } from '#shared/settings/limits.ts'
import type { ImageSelection } from '#shared/dicom/object-records.ts'

const REFERENCED_IMAGES = 0x00081140
const REFERENCED_INSTANCE = 0x00081155
const REFERENCED_FRAMES = 0x00081160

/** What is noted while a file is read. */
export type Reading = {
  /** The viewer shows only a part of what the file asks for. */
  partial: boolean
  /** The file holds more than a page can draw. */
  truncated: boolean
  /** How many images the file has named so far. */
  images: number
}

/** The images that an item is about; an empty list means all. Undefined when the item names images, but none by its UID. */
export function referencedImages(item: DicomDataSet, reading: Reading): ImageSelection | undefined {
  if (!firstItem(item, REFERENCED_IMAGES)) return { sopInstanceUIDs: [] }
  const uids: string[] = []
  const frames: Record<string, readonly number[]> = {}
  for (const image of eachItem(item, REFERENCED_IMAGES)) {
    if (reading.images === MAX_GSPS_REFERENCED_IMAGES) {
      reading.truncated = true
      break
    }
    const uid = getString(image, REFERENCED_INSTANCE)
    if (!uid) continue
    const meant = getNumberArray(image, REFERENCED_FRAMES)
    if (meant) frames[uid] = [...(frames[uid] ?? []), ...meant]
    uids.push(uid)
    reading.images++
  }
  if (uids.length > 0) return { sopInstanceUIDs: uids, ...(Object.keys(frames).length > 0 && { frames }) }
  reading.partial = true
  return undefined
}
