/** What is measured in each cell and with which tool in hand. One store for each viewport, for all who show or change it. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { Change } from '../../../workers/lesions/drawing/spans.ts'
import { BRUSH_SIZE_DEFAULT_MM, BRUSH_SIZE_MAX_MM, BRUSH_SIZE_MIN_MM } from './lesion-limits.ts'
import { initialLesionList, type LesionList } from './lesion-list.ts'
import { NO_STACK, type Stack } from './stack.ts'

export type OutlineMode = 'pen' | 'brush' | 'edgeSnap'

export type Hand = {
  /** What the left button draws now: an outline in the chosen mode, or one of the two lines. */
  readonly draws: 'outline' | 'a' | 'b' | null
  readonly mode: OutlineMode
  /** With Ctrl held, each does the opposite of adding. */
  readonly pen: Change
  readonly brush: Change
  readonly brushMm: number
}

/** What is measured on. */
export type MeasuredSeries = {
  readonly studyInstanceUID: string
  readonly seriesInstanceUID: string
  readonly seriesDescription: string
  readonly modality: string
  readonly instances: readonly InstanceRecord[]
}

export type CellLesions = LesionList & {
  readonly series: MeasuredSeries | null
  readonly stack: Stack
  /** The slices between outlines count, as if the lesion changed evenly. */
  readonly interpolates: boolean
  readonly hand: Hand
}

type CellStore = StoreApi<CellLesions>

const EMPTY_HAND: Hand = { draws: null, mode: 'pen', pen: 'add', brush: 'add', brushMm: BRUSH_SIZE_DEFAULT_MM }

const stores = new Map<string, CellStore>()

export function cellLesions(viewportId: string): CellStore {
  let store = stores.get(viewportId)
  if (!store) {
    store = createStore<CellLesions>(() => ({ ...initialLesionList(viewportId), series: null, stack: NO_STACK, interpolates: true, hand: EMPTY_HAND }))
    stores.set(viewportId, store)
  }
  return store
}

/** For another series in the cell: a first lesion, an empty hand. Whoever shows the cell keeps its store. */
export const forgetCellLesions = (viewportId: string): void => {
  const store = stores.get(viewportId)
  store?.setState({ ...store.getInitialState(), ...initialLesionList(viewportId) }, true)
}

/** All of the window, whether they are on screen or not. */
export const measuredCells = (): readonly (readonly [viewportId: string, cell: CellStore])[] => [...stores]

export function changeHand(cell: CellStore, change: Partial<Hand>): void {
  const hand = { ...cell.getState().hand, ...change }
  cell.setState({ hand: { ...hand, brushMm: Math.min(BRUSH_SIZE_MAX_MM, Math.max(BRUSH_SIZE_MIN_MM, hand.brushMm)) } })
}
