import { pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { AdvancedViewerSession } from '#shared/windows/window-records.ts'
import { imageIdsOfInstance, initialRange, rangeFromWindow, type VoiRange } from '../../imaging/index.ts'

/**
 * The window that the user has just looked through. Only in CT it means the same on every slice; in others, each slice
 * may have one of its own, of which that in the middle suits the volume best.
 */
export function firstRange({ modality, stackSnapshot, instances }: AdvancedViewerSession): VoiRange | undefined {
  if (modality === 'CT' && stackSnapshot) return rangeFromWindow(stackSnapshot.voi)
  const imageIds = pickDisplayableInstances(instances).flatMap(imageIdsOfInstance)
  return initialRange(imageIds[Math.floor(imageIds.length / 2)] ?? '')
}
