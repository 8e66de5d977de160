import { isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import { imageIdsOfInstance, loadImage, releaseImageIdsForSeriesExcept } from '../../imaging/index.ts'
import type { Cell } from '../../viewer/index.ts'
import { scanSession } from '../source/scan-session.ts'
import { grid, visibleCells } from './grid.ts'

/** It is on its way while the page still makes the cell, which will hear of what is wrong with it. */
function fetchFirstImage({ state, listed }: Cell): void {
  // A disc is read in an order of its own.
  if (scanSession.getState().scanSource === 'cd' || state.getState().sliceIndex > 1) return
  const first = listed.getState().series.instances.find(isDisplayableInstance)
  if (first) loadImage(imageIdsOfInstance(first)[0]!).catch(() => undefined)
}

/** Series that have long left the screen give their memory back. Answers the function that ends it. */
export function followShownSeries(): () => void {
  return grid.subscribe((now, before) => {
    if (now.cells === before.cells && now.layoutPreset === before.layoutPreset) return
    const cells = visibleCells(now)
    // Files belong to the series that they name, which may be split into several rows.
    const shown = cells.flatMap(({ listed }) => listed.getState().series.instances[0]?.seriesInstanceUID ?? [])
    if (shown.length > 0) releaseImageIdsForSeriesExcept([...new Set(shown)])
    for (const cell of cells) if (!before.cells.includes(cell)) fetchFirstImage(cell)
  })
}
