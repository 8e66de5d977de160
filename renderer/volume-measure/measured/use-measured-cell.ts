/** Gives components in the panel access to the cell in which lesions are measured. */
import { createContext, use, useMemo } from 'react'
import { useStore } from 'zustand'
import { activeLesion, drawsNext, type CellLesions, type Hand, type ImageUid, type Lesion } from '../../lesions/index.ts'
import { isWholeSeries, useScanSession } from '../../session/index.ts'
import type { Cell } from '../../viewer/index.ts'
import { measuredSeriesOf, spacingIn, unshowableOf, type Measured, type MeasuredSeries } from './measured-cell.ts'
import type { SliceSpacingAnalysis } from './spacing-analysis.ts'
import { stackOf, type Stack } from './stack.ts'

export const MeasuredCellContext = createContext<Cell | null>(null)

export function useMeasuredCell(): Cell {
  const cell = use(MeasuredCellContext)
  if (!cell) throw new Error('Only what stands in a cell is measured')
  return cell
}

/** The element that holds everything drawn over the image. Null while the cell is not on screen. */
export const useCellElement = (): HTMLElement | null => useStore(useMeasuredCell().element)?.parentElement ?? null

export const useMeasuredSeries = (): MeasuredSeries => useStore(useMeasuredCell().listed, measuredSeriesOf)

/** True if no more images of the series can be found. */
export function useIsWhole(): boolean {
  const { seriesUID } = useMeasuredCell()
  return useScanSession((session) => isWholeSeries(session, seriesUID))
}

export const useStack = (): Stack => stackOf(useMeasuredSeries().instances, useIsWhole())

/** The images that cannot be shown. */
export function useUnshowable(): ReadonlySet<ImageUid> {
  const broken = useStore(useMeasuredCell().loader.state, (load) => load.broken)
  const series = useMeasuredSeries()
  return useMemo(() => unshowableOf(series, { broken }), [series, broken])
}

/** Only for components that are on screen while the user measures, since the analysis of a long series takes a moment. */
export function useSpacing(): SliceSpacingAnalysis | undefined {
  useIsWhole()
  useMeasuredSeries()
  return spacingIn(useMeasuredCell())
}

export const useLesions = <T>(select: (lesions: CellLesions) => T): T => useStore(useMeasuredCell().lesions, select)

export const useActiveLesion = (): Lesion => useLesions(activeLesion)

/** The whole state of the cell. The component is drawn anew when any of it changes. */
export const useMeasured = (): Measured => ({ ...useLesions((lesions) => lesions), series: useMeasuredSeries(), stack: useStack() })

/** What the left mouse button draws, or null if the lesion tool is not chosen. */
export function usePen(): Hand['draws'] | null {
  const isInHand = useStore(useMeasuredCell().tools.activeTool) === 'lesion'
  const draws = useLesions(drawsNext)
  return isInHand ? draws : null
}

/** The slice on screen. The component is drawn anew whenever the user scrolls. */
export function useSlice(): { readonly slice: number; readonly total: number } {
  const { image } = useMeasuredCell()
  return { slice: useStore(image, ({ sliceIndex }) => sliceIndex), total: useStore(image, ({ sliceTotal }) => sliceTotal) }
}
