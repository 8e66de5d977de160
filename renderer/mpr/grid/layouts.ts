/** How the window is divided among the three planes and the 3-D view. */
import { createStore } from 'zustand/vanilla'
import { isCt } from '#shared/images/modality.ts'
import { isSeriesInColour } from '#shared/studies/volume3d-eligibility.ts'
import type { AdvancedViewerSession } from '#shared/windows/window-records.ts'
import type { Plane } from '../../imaging/index.ts'
import { readStored, writeStored } from '../../ui/index.ts'

/** Where a view lies in the grid. Columns and rows are counted from 0. */
export type GridArea = { readonly column: number; readonly row: number; readonly columnSpan?: number; readonly rowSpan?: number }
export type Layout = { readonly columns: number; readonly rows: number; readonly widths?: string; readonly cells: Readonly<Record<Plane, GridArea>> }

const MPR_LAYOUTS = {
  '2x1': { columns: 2, rows: 2, cells: { axial: { column: 0, row: 0 }, sagittal: { column: 1, row: 0, rowSpan: 2 }, coronal: { column: 0, row: 1 } } },
  '1x3': { columns: 3, rows: 1, cells: { axial: { column: 0, row: 0 }, sagittal: { column: 1, row: 0 }, coronal: { column: 2, row: 0 } } },
  '3x1': { columns: 1, rows: 3, cells: { axial: { column: 0, row: 0 }, sagittal: { column: 0, row: 1 }, coronal: { column: 0, row: 2 } } },
  '2x2': { columns: 2, rows: 2, cells: { axial: { column: 0, row: 0 }, sagittal: { column: 1, row: 0 }, coronal: { column: 0, row: 1, columnSpan: 2 } } },
} as const satisfies Readonly<Record<string, Layout>>

export type MprLayoutPreset = keyof typeof MPR_LAYOUTS
export const MPR_LAYOUT_PRESETS = Object.keys(MPR_LAYOUTS) as MprLayoutPreset[]

export const layoutOf = (preset: MprLayoutPreset): Layout => MPR_LAYOUTS[preset]

/** The three planes one below the other, with the 3-D view beside them. */
export const LAYOUT_WITH_3D: Layout = { ...MPR_LAYOUTS['3x1'], columns: 2, widths: 'minmax(0, 2fr) minmax(0, 3fr)' }
export const AREA_OF_3D: GridArea = { column: 1, row: 0, rowSpan: 3 }

export const areaOf = ({ column, row, columnSpan = 1, rowSpan = 1 }: GridArea): string =>
  `${row + 1} / ${column + 1} / span ${rowSpan} / span ${columnSpan}`

const MPR_LAYOUT_STORAGE_KEY = 'orvelle.mpr.layout'

function loadMprLayoutPreset(): MprLayoutPreset {
  const stored = readStored(MPR_LAYOUT_STORAGE_KEY)
  return MPR_LAYOUT_PRESETS.find((preset) => preset === stored) ?? '2x1'
}

/** Whether the series can be shown in 3-D beside its planes. An MR needs the tools of the 3-D window for that. */
export const offers3d = (session: AdvancedViewerSession): boolean => isCt(session.modality) && !isSeriesInColour(session)

type Arrangement = {
  readonly preset: MprLayoutPreset
  /** The plane that keys and toolbar buttons act on. */
  readonly active: Plane
  /** The plane that fills the window, if one does. */
  readonly maximized: Plane | null
  /** Whether the user wants the 3-D view, which not every series has. */
  readonly is3dOpen: boolean
}

export const mprArrangement = createStore<Arrangement>(() => ({ preset: loadMprLayoutPreset(), active: 'axial', maximized: null, is3dOpen: false }))

/** There is only one layout with the 3-D view, so choosing another one closes it. */
export function chooseLayout(preset: MprLayoutPreset): void {
  mprArrangement.setState({ preset, maximized: null, is3dOpen: false })
  writeStored(MPR_LAYOUT_STORAGE_KEY, preset)
}

export function toggleMaximized(): void {
  mprArrangement.setState(({ active, maximized }) => ({ maximized: maximized ? null : active }))
}

/** The 3-D view may be open and yet hidden, behind a plane that fills the window. */
export const is3dSeen = ({ is3dOpen, maximized }: Arrangement): boolean => is3dOpen && maximized === null

export function toggle3dPanel(): void {
  mprArrangement.setState((before) => ({ is3dOpen: !is3dSeen(before), maximized: null }))
}
