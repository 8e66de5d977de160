/** Which series stands in which cell of the grid. Slice and window of a cell are in the viewer's slot runtime. */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import {
  beginSeries, MAX_VIEWPORT_SLOTS, type LayoutPreset, type StackViewportHandle,
} from '../../viewer/index.ts'
import { ALL_SLOTS, runWithVolumeLeaveGate } from './volume-leave-gate.ts'

export type ViewportSlotsState = {
  readonly layoutPreset: LayoutPreset
  /** One series row's UID for each slot, shown or not. */
  readonly series: readonly (string | null)[]
  /** Always one that the layout shows. */
  readonly activeSlot: number
}

const VISIBLE_SLOTS: Readonly<Record<LayoutPreset, number>> = { '1x1': 1, '2x1': 2, '2x2': 4, '1x3': 3 }

/** A layout shows the first slots. */
export const visibleSlotCount = (layout: LayoutPreset): number => VISIBLE_SLOTS[layout]

const emptySlots: ViewportSlotsState = {
  layoutPreset: '1x1',
  series: Array.from({ length: MAX_VIEWPORT_SLOTS }, () => null),
  activeSlot: 0,
}

export const viewportSlots = createStore(() => emptySlots)

export function useViewportSlots<T>(select: (state: ViewportSlotsState) => T): T {
  return useStore(viewportSlots, select)
}

/** What may be asked of the image cells that are mounted; null for other slots. */
export const viewportHandles: (StackViewportHandle | null)[] = emptySlots.series.map(() => null)

/** The series that the study list highlights and that the toolbar and the details are about. */
export const activeSeriesUID = ({ series, activeSlot }: ViewportSlotsState): string | null => series[activeSlot] ?? null

/** The one way to put series into slots. `starts` holds the 1-based slices that they begin at, by slot. */
export function setSlotSeries(series: readonly (string | null)[], starts: Readonly<Record<number, number>> = {}): void {
  const before = viewportSlots.getState().series
  const changed = series.flatMap((uid, slot) => (uid === before[slot] ? [] : [slot]))
  if (changed.length === 0) return
  for (const slot of changed) beginSeries(slot, series[slot] ?? null, starts[slot])
  viewportSlots.setState({ series })
}

export function setActiveSlot(activeSlot: number): void {
  if (activeSlot !== viewportSlots.getState().activeSlot) viewportSlots.setState({ activeSlot })
}

/** For cells that the user can no longer see, he is asked as for those that get another series. */
export function applyLayoutPreset(layoutPreset: LayoutPreset): void {
  runWithVolumeLeaveGate(ALL_SLOTS.slice(visibleSlotCount(layoutPreset)), () => showLayout(layoutPreset))
}

function showLayout(layoutPreset: LayoutPreset): void {
  const { activeSlot } = viewportSlots.getState()
  viewportSlots.setState({ layoutPreset, activeSlot: activeSlot < visibleSlotCount(layoutPreset) ? activeSlot : 0 })
}

export function resetViewportSlots(): void {
  setSlotSeries(emptySlots.series)
  viewportSlots.setState(emptySlots)
}
