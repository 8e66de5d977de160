/** Says what is known of the size of a series' pixels. */
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { isUltrasound } from '#shared/images/modality.ts'
import { remember } from '#shared/remember.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { imageIdsOfInstance, isMeasuredOnDetector, pixelSpacingOfImage } from '../../imaging/index.ts'
import type { LiveImage } from '../../viewer/index.ts'

type Spaced = Pick<InstanceRecord, 'pixelSpacing'>

const isSpaced = ({ pixelSpacing }: Spaced): boolean => pixelSpacing?.every((mm) => mm > 0) === true

/** Whether some image of the series says how large its pixels are in the patient. */
const statesSpacing = remember((instances: readonly InstanceRecord[]) => instances.some((each) => isSpaced(each) || each.frames?.some(isSpaced)))

type Series = Pick<IndexSeries, 'instances' | 'modality' | 'kind'>

/**
 * Whether the user may tell the size of the pixels. A radiograph that states only those of its detector leaves it open. An ultrasound
 * image may state it elsewhere than in its record, and so may a file that only a DICOMDIR has told of.
 */
export function isSpacingOpen({ instances, modality }: Series, { imageId, sliceInfo }: LiveImage): boolean {
  if (imageId && isMeasuredOnDetector(imageId)) return true
  if (statesSpacing(instances)) return false
  const isToldByImage = isUltrasound(modality) || instances.some(({ isUnread }) => isUnread)
  return !isToldByImage || (sliceInfo.rows !== undefined && !sliceInfo.pixelSpacing)
}

/** Whether no image of the series has a size of pixels that a scale bar can be made from. False while the first image is awaited. */
export function lacksScale({ instances, kind }: Series, { sliceInfo }: LiveImage): boolean {
  if (sliceInfo.pixelSpacing || (!kind && sliceInfo.rows === undefined) || statesSpacing(instances)) return false
  return !instances.some((instance) => pixelSpacingOfImage(imageIdsOfInstance(instance)[0] ?? ''))
}
