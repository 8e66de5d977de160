/** The cell that a panel belongs to, for all that stands in the panel. */
import { createContext, use } from 'react'
import { useStore } from 'zustand'
import type { TopLeftControlCell } from '../../viewer/index.ts'
import { cellLesions, type CellLesions, type MeasuredSeries } from '../lesions/cell-lesions.ts'
import { activeLesion } from '../lesions/lesion-list.ts'
import type { Lesion } from '../lesions/lesion.ts'
import { analyzeSliceSpacing, type SliceSpacingAnalysis } from '../lesions/spacing-analysis.ts'

export type MeasuredCell = {
  readonly viewportId: string
  readonly series: MeasuredSeries
  /** No more images of the series can be found. */
  readonly isWhole: boolean
  /** What is drawn over the image is placed in it. */
  readonly element: HTMLElement | null
  readonly slices: TopLeftControlCell['slices']
  readonly showSlice: (slice: number) => void
  readonly copyImage: () => Promise<{ readonly ok: boolean }>
}

export const MeasuredCellContext = createContext<MeasuredCell | null>(null)

export function useMeasuredCell(): MeasuredCell {
  const cell = use(MeasuredCellContext)
  if (!cell) throw new Error('Only what stands in a cell is measured')
  return cell
}

/** Nothing while images may still be found: the slices seem to lie further apart than they do. */
export const spacingIn = ({ series, isWhole }: MeasuredCell): SliceSpacingAnalysis | undefined =>
  isWhole ? analyzeSliceSpacing(series.instances) : undefined

/** Only for what is on screen while somebody measures: of a long series it takes a moment. */
export const useSpacing = () => spacingIn(useMeasuredCell())

export const useLesions = <T>(select: (cell: CellLesions) => T): T => useStore(cellLesions(useMeasuredCell().viewportId), select)

export const useActiveLesion = (): Lesion => useLesions(activeLesion)

/** Whoever uses it is drawn anew with each turn of the wheel. */
export function useSlice(): { readonly slice: number; readonly total: number } {
  const { slices } = useMeasuredCell()
  return { slice: useStore(slices, ({ sliceIndex }) => sliceIndex), total: useStore(slices, ({ sliceTotal }) => sliceTotal) }
}
