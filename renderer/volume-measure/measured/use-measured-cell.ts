/** The cell that a panel belongs to, for all that stands in the panel. */
import { createContext, use } from 'react'
import { useStore } from 'zustand'
import { activeLesion, type CellLesions, type Hand, type Lesion } from '../../lesions/index.ts'
import { isWholeSeries, useScanSession } from '../../session/index.ts'
import type { Cell } from '../../viewer/index.ts'
import { measuredSeriesOf, spacingIn, type Measured, type MeasuredSeries } from './measured-cell.ts'
import type { SliceSpacingAnalysis } from './spacing-analysis.ts'
import { stackOf, type Stack } from './stack.ts'

export const MeasuredCellContext = createContext<Cell | null>(null)

export function useMeasuredCell(): Cell {
  const cell = use(MeasuredCellContext)
  if (!cell) throw new Error('Only what stands in a cell is measured')
  return cell
}

/** What is drawn over the image is placed in it. Null while the cell has no place on screen. */
export const useCellElement = (): HTMLElement | null => useStore(useMeasuredCell().element)?.parentElement ?? null

export const useMeasuredSeries = (): MeasuredSeries => useStore(useMeasuredCell().listed, measuredSeriesOf)

/** No more images of the series can be found. */
export function useIsWhole(): boolean {
  const { seriesUID } = useMeasuredCell()
  return useScanSession((session) => isWholeSeries(session, seriesUID))
}

export const useStack = (): Stack => stackOf(useMeasuredSeries().instances, useIsWhole())

/** Only for what is on screen while somebody measures: of a long series it takes a moment. */
export function useSpacing(): SliceSpacingAnalysis | undefined {
  useIsWhole()
  useMeasuredSeries()
  return spacingIn(useMeasuredCell())
}

export const useLesions = <T>(select: (lesions: CellLesions) => T): T => useStore(useMeasuredCell().lesions, select)

export const useActiveLesion = (): Lesion => useLesions(activeLesion)

/** For what is worked out from all of it. */
export const useMeasured = (): Measured => ({ ...useLesions((lesions) => lesions), series: useMeasuredSeries(), stack: useStack() })

/** What the left button draws of lesions; null while it does something else. */
export function usePen(): Hand['draws'] | null {
  const isInHand = useStore(useMeasuredCell().tools.activeTool) === 'lesion'
  const draws = useLesions(({ hand }) => hand.draws)
  return isInHand ? draws : null
}

/** Whoever uses it is drawn anew with each turn of the wheel. */
export function useSlice(): { readonly slice: number; readonly total: number } {
  const { image } = useMeasuredCell()
  return { slice: useStore(image, ({ sliceIndex }) => sliceIndex), total: useStore(image, ({ sliceTotal }) => sliceTotal) }
}
