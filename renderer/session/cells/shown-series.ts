import { isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import { imageIdsOfInstance, loadImage, releaseImageIdsForSeriesExcept } from '../../imaging/index.ts'
import type { Cell } from '../../viewer/index.ts'
import { scanSession } from '../source/scan-session.ts'
import { grid, visibleCells } from './grid.ts'
import { advancedWindow } from './launch-advanced-window.ts'

/** Loads the first image while the page is still making the cell. If that fails, the cell finds out when it asks for the image. */
function fetchFirstImage({ loader, listed }: Cell): void {
  // Another window that works on the study needs the memory, and the cells are not shown until it closes.
  if (advancedWindow.getState().session) return
  // The host itself decides in which order it reads a disc.
  if (scanSession.getState().scanSource === 'cd' || loader.state.getState().wish) return
  const first = listed.getState().series.instances.find(isDisplayableInstance)
  if (first) loadImage(imageIdsOfInstance(first)[0]!).catch(() => undefined)
}

/** Frees the memory of series that have not been on screen for long. Answers the function that ends it. */
export function followShownSeries(): () => void {
  return grid.subscribe((now, before) => {
    const [cells, earlier] = [visibleCells(now), visibleCells(before)]
    if (cells.length === earlier.length && cells.every((cell, at) => cell === earlier[at])) return
    // Memory is counted by the series UID in the files. The phases of a series share it, though each has a UID of its own here.
    const shown = cells.flatMap(({ listed }) => listed.getState().series.instances[0]?.seriesInstanceUID ?? [])
    if (shown.length > 0) releaseImageIdsForSeriesExcept([...new Set(shown)])
    for (const cell of cells) if (!before.cells.includes(cell)) fetchFirstImage(cell)
  })
}
