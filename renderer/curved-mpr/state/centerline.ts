/** The user's centre line, what it gives, and the way back to earlier ones. */
import { createStore } from 'zustand/vanilla'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { SeriesVolume } from '../../imaging/index.ts'
import { assistCenterlineFromSeeds } from '../line/assisted-line.ts'
import { insertPointAlongPolyline } from '../line/insert-point.ts'
import type { CprBundle } from '../reformat/cpr-image.ts'
import { clampCprSliceIndex } from '../reformat/layout.ts'
import type { CprVolume } from '../reformat/sample-volume.ts'
import { generateCprBundle } from '../reformat/straighten.ts'
import { setMode } from './modes.ts'

type Line = readonly Vector3[]
type CurveVolume = CprVolume & Pick<SeriesVolume, 'volumeId'>

/** A line as it was, and whether its images were on screen. */
type Step = { readonly line: Line; readonly isStraightened: boolean }

type Curve = {
  readonly volume: CurveVolume | null
  readonly line: Line
  /** Always that of the line. */
  readonly bundle: CprBundle | null
  /** The index of a point of the bundle's line: where the strips are marked and the cross-section lies. */
  readonly position: number
  readonly undo: readonly Step[]
  readonly redo: readonly Step[]
}

const NOTHING = { line: [], bundle: null, position: 0, undo: [], redo: [] }

export const curve = createStore<Curve>(() => ({ volume: null, ...NOTHING }))

/** What a drag may take of a frame; the pictures need the rest. */
const DRAG_BUDGET_MS = 8
const MOST_COARSE = 8

let isDragging = false

/** What the strips took last, had they been as fine as they get. */
let fullMs = 0

/** As coarse as it takes to be done in time. */
function straighten(volume: CprVolume, line: Line, budgetMs = Infinity): CprBundle | null {
  const coarseness = Math.min(MOST_COARSE, Math.max(1, Math.ceil(fullMs / budgetMs)))
  const start = performance.now()
  const bundle = generateCprBundle(volume, line, coarseness)
  fullMs = (performance.now() - start) * coarseness
  return bundle
}

/** Also of a series of which more images were found. With its tilt corrected, the anatomy lies elsewhere than the line. */
export function beginCurve(volume: CurveVolume): void {
  isDragging = false
  const { volume: before, line, bundle, position } = curve.getState()
  if (before?.volumeId !== volume.volumeId) return curve.setState({ volume, ...NOTHING })
  const straightened = bundle && straighten(volume, line)
  curve.setState({ volume, bundle: straightened, position: clampCprSliceIndex(position, straightened?.polyline.length ?? 0) })
}

const stepOf = ({ line, bundle }: Curve): Step => ({ line, isStraightened: bundle !== null })

/** The images of the line before go with it: nothing on screen may belong to another line than the one drawn. */
function changeLine(line: Line): void {
  const before = curve.getState()
  if (line === before.line) return
  isDragging = false
  curve.setState({ line, bundle: null, position: 0, undo: [...before.undo, stepOf(before)], redo: [] })
}

export const addPoint = (point: Vector3): void => changeLine(insertPointAlongPolyline(curve.getState().line, point))

export const deletePoint = (index: number): void => changeLine(curve.getState().line.toSpliced(index, 1))

export function clearCenterline(): void {
  if (curve.getState().line.length > 0) changeLine([])
}

export function assistCenterline(): void {
  const { volume, line } = curve.getState()
  if (!volume) return
  changeLine(assistCenterlineFromSeeds(line, volume.grid))
  setMode('draw', true)
}

/** With each movement of a drag, which is one step for undo. Strips that are on screen follow the line. */
export function movePoint(index: number, point: Vector3): void {
  const before = curve.getState()
  if (!before.volume || index >= before.line.length) return
  const line = before.line.with(index, point)
  // Where the line has no length for a moment there are none, and then again.
  const isStraightened = isDragging ? before.undo.at(-1)!.isStraightened : before.bundle !== null
  const bundle = isStraightened ? straighten(before.volume, line, DRAG_BUDGET_MS) : null
  const history = isDragging ? {} : { undo: [...before.undo, stepOf(before)], redo: [] }
  isDragging = true
  curve.setState({ line, bundle, position: bundle ? clampCprSliceIndex(before.position, bundle.polyline.length) : before.position, ...history })
}

/** The strips get back whatever they were too coarse for. */
export function endMove(): void {
  const { volume, line, bundle } = curve.getState()
  if (isDragging && volume && bundle) curve.setState({ bundle: straighten(volume, line) })
  isDragging = false
}

/** Straightens what lies along the line. */
export function generateCpr(): void {
  const { volume, line } = curve.getState()
  if (!volume || line.length < 2) return
  const bundle = straighten(volume, line)
  curve.setState({ bundle, position: bundle ? Math.floor(bundle.polyline.length / 2) : 0 })
  if (bundle) setMode('scrub', true)
}

export function setPosition(position: number): void {
  const { bundle, position: before } = curve.getState()
  const next = clampCprSliceIndex(position, bundle?.polyline.length ?? 0)
  if (next !== before) curve.setState({ position: next })
}

function turn(from: 'undo' | 'redo', to: 'undo' | 'redo'): void {
  const before = curve.getState()
  const step = before[from].at(-1)
  if (!step || !before.volume) return
  isDragging = false
  const bundle = step.isStraightened ? straighten(before.volume, step.line) : null
  curve.setState({
    line: step.line, bundle, position: clampCprSliceIndex(before.position, bundle?.polyline.length ?? 0),
    [from]: before[from].slice(0, -1), [to]: [...before[to], stepOf(before)],
  })
  // The other modes need the images, and only this one shows the line.
  if (!bundle) setMode('draw', true)
}

export const undoLine = (): void => turn('undo', 'redo')
export const redoLine = (): void => turn('redo', 'undo')
