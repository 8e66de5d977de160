import { isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import { imageIdsOfInstance, loadImage, releaseImageIdsForSeriesExcept } from '../../imaging/index.ts'
import { slotRuntime } from '../../viewer/index.ts'
import { findSeries } from '../source/find-series.ts'
import { scanSession } from '../source/scan-session.ts'
import { viewportSlots, visibleSlotCount, type ViewportSlotsState } from './viewport-slots.ts'

/** The first image is on its way while the page still makes its cell, which will hear of what is wrong with it. */
function fetchFirstImages({ series, layoutPreset }: ViewportSlotsState, before: ViewportSlotsState): void {
  const { index, scanSource } = scanSession.getState()
  // A disc is read in an order of its own.
  if (scanSource === 'cd') return
  for (const [slot, uid] of series.slice(0, visibleSlotCount(layoutPreset)).entries()) {
    if (uid === before.series[slot] || slotRuntime(slot).getState().sliceIndex > 1) continue
    const first = findSeries(index, uid)?.series.instances.find(isDisplayableInstance)
    if (first) loadImage(imageIdsOfInstance(first)[0]!).catch(() => undefined)
  }
}

/** Series that have long left the screen give their memory back. Answers the function that ends it. */
export function followShownSeries(): () => void {
  return viewportSlots.subscribe((now, before) => {
    if (now.series === before.series && now.layoutPreset === before.layoutPreset) return
    const { index } = scanSession.getState()
    // Files belong to the series that they name, which may be split into several rows.
    const shown = now.series.slice(0, visibleSlotCount(now.layoutPreset)).flatMap((uid) => findSeries(index, uid)?.series.instances[0]?.seriesInstanceUID ?? [])
    if (shown.length > 0) releaseImageIdsForSeriesExcept([...new Set(shown)])
    fetchFirstImages(now, before)
  })
}
