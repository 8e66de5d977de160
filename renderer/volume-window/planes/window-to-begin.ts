import type { AdvancedViewerSession } from '#shared/windows/window-records.ts'
import { firstRange, rangeFromWindow, type SeriesVolume, type VoiRange } from '../../imaging/index.ts'

/** The range of values with which the window shows its volume first. */
export function windowToBegin({ stackSnapshot }: AdvancedViewerSession, { middle }: Pick<SeriesVolume, 'middle'>): VoiRange | undefined {
  return firstRange(middle, stackSnapshot && { range: rangeFromWindow(stackSnapshot.voi), isChosen: stackSnapshot.suitsVolume === true })
}
