import { pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import { isCt } from '#shared/images/modality.ts'
import type { AdvancedViewerSession } from '#shared/windows/window-records.ts'
import { imageIdsOfInstance, initialRange, rangeFromWindow, type VoiRange } from '../../imaging/index.ts'

/**
 * The window that a volume starts with: the one that the user has chosen. Without his choice, that of any CT slice will do,
 * for Hounsfield units mean the same on all of them. In other series each slice may have a window of its own, and that of the
 * middle slice suits the volume best.
 */
export function firstRange({ modality, stackSnapshot, instances }: AdvancedViewerSession): VoiRange | undefined {
  if (stackSnapshot && (stackSnapshot.isVoiChosen || isCt(modality))) return rangeFromWindow(stackSnapshot.voi)
  const imageIds = pickDisplayableInstances(instances).flatMap(imageIdsOfInstance)
  return initialRange(imageIds[Math.floor(imageIds.length / 2)] ?? '')
}
