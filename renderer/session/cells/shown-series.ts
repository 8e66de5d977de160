/** Series that have long left the screen give their memory back. Answers the function that ends it. */
import { releaseImageIdsForSeriesExcept } from '../../imaging/index.ts'
import { findSeries } from '../source/find-series.ts'
import { scanSession } from '../source/scan-session.ts'
import { viewportSlots, visibleSlotCount } from './viewport-slots.ts'

export function followShownSeries(): () => void {
  return viewportSlots.subscribe((now, before) => {
    if (now.series === before.series && now.layoutPreset === before.layoutPreset) return
    const { index } = scanSession.getState()
    // Files belong to the series that they name, which may be split into several rows.
    const shown = now.series.slice(0, visibleSlotCount(now.layoutPreset)).flatMap((uid) => findSeries(index, uid)?.series.instances[0]?.seriesInstanceUID ?? [])
    if (shown.length > 0) releaseImageIdsForSeriesExcept([...new Set(shown)])
  })
}
