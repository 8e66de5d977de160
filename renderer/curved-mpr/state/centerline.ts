/** The centre line that the user draws, the images that are made from it, and its undo history. */
import { createStore } from 'zustand/vanilla'
import { distanceBetween, type Vector3 } from '#shared/geometry/vectors.ts'
import { placeInPatient, pointFrom } from '#shared/geometry/volume-grid.ts'
import { assistCenterlineFromSeeds } from '../line/assisted-line.ts'
import { insertPointAlongPolyline } from '../line/insert-point.ts'
import type { CprBundle } from '../reformat/cpr-image.ts'
import { clampCprSliceIndex } from '../reformat/layout.ts'
import type { CprVolume } from '../reformat/sample-volume.ts'
import { generateCprBundle } from '../reformat/straighten.ts'
import { setMode } from './view-settings.ts'

type Line = readonly Vector3[]

/** A step of the undo history. */
type Step = { readonly line: Line; readonly isStraightened: boolean }

type Curve = {
  readonly volume: CprVolume | null
  readonly line: Line
  /** The images of the current line, or null while it has not been straightened. */
  readonly bundle: CprBundle | null
  /** An index into the bundle's polyline. The strips are marked there, and the cross-section is taken there. */
  readonly position: number
  /** Where in the patient the user last went along a line. He stays there when the line is changed, and when that is taken back. */
  readonly seen: Vector3 | null
  readonly undo: readonly Step[]
  readonly redo: readonly Step[]
}

export const curve = createStore<Curve>(() => ({ volume: null, line: [], bundle: null, position: 0, seen: null, undo: [], redo: [] }))

/** Whether the user has drawn a line that he would miss. A single point, or a line that one press has suggested, is soon there again. */
export const isLineDrawn = ({ line, undo }: Pick<Curve, 'line' | 'undo'>): boolean => line.length > 1 && undo.length > 1

const nearestTo = (place: Vector3, { polyline }: CprBundle): number =>
  polyline.reduce((best, point, index) => (distanceBetween(point, place) < distanceBetween(polyline[best]!, place) ? index : best), 0)

/** A line that passes further away than this from the place that was seen leads along something else. */
const SAME_COURSE_MM = 20

/** The images of another line begin at the place that was seen last, or in the middle if the line does not lead past it. */
function begun(bundle: CprBundle | null, seen: Vector3 | null): Pick<Curve, 'bundle' | 'position' | 'seen'> {
  if (!bundle) return { bundle, position: 0, seen }
  const { polyline } = bundle
  if (seen) {
    const position = nearestTo(seen, bundle)
    if (distanceBetween(polyline[position]!, seen) <= SAME_COURSE_MM) return { bundle, position, seen }
  }
  const middle = Math.floor(polyline.length / 2)
  return { bundle, position: middle, seen: polyline[middle]! }
}

/** How much of a frame the strips may take while a point is dragged. Drawing the views needs the rest. */
const DRAG_BUDGET_MS = 8
const MOST_COARSE = 8

let isDragging = false

/** How long the last strips would have taken without being coarse. It decides how coarse the next ones are. */
let fullMs = 0

/** Makes the images as fine as the budget allows. */
function straighten(volume: CprVolume, line: Line, budgetMs = Infinity): CprBundle | null {
  const coarseness = Math.min(MOST_COARSE, Math.max(1, Math.ceil(fullMs / budgetMs)))
  const start = performance.now()
  const bundle = generateCprBundle(volume, line, coarseness)
  fullMs = (performance.now() - start) * coarseness
  return bundle
}

/**
 * When more images of the series were found, or the correction of its gantry tilt was switched, the line stays with the
 * anatomy that it was drawn on and is straightened in the new volume.
 */
export function beginCurve(volume: CprVolume): void {
  isDragging = false
  const { volume: before, bundle, position, undo, redo, ...drawn } = curve.getState()
  const carried = <Drawn extends Pick<Step, 'line'>>({ line, ...rest }: Drawn) =>
    ({ ...rest, line: before ? line.map((point) => pointFrom(before.grid, volume.grid, point)) : line })
  const { line } = carried(drawn)
  const straightened = bundle && straighten(volume, line)
  curve.setState({
    volume, line, bundle: straightened, position: clampCprSliceIndex(position, straightened?.polyline.length ?? 0),
    undo: undo.map(carried), redo: redo.map(carried),
  })
}

const stepOf = ({ line, bundle }: Curve): Step => ({ line, isStraightened: bundle !== null })

/**
 * Every change of the line drops the images, for those on screen must never belong to another line than the one that is
 * drawn.
 */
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

/** Positions are counted from the first point of the line. Where that becomes longer before the position, this stays at its place. */
function positionAfter({ volume, line, bundle: before, position }: Curve, moved: number, { polyline }: CprBundle): number {
  const isBehind = before && position > nearestTo(placeInPatient(volume!.grid, line[moved]!), before)
  return isBehind ? position + polyline.length - before.polyline.length : position
}

/**
 * Called for each movement of a drag. The whole drag is one step of the undo history, and strips that are on screen
 * follow it.
 */
export function movePoint(index: number, point: Vector3): void {
  const before = curve.getState()
  if (!before.volume || index >= before.line.length) return
  const line = before.line.with(index, point)
  // Dragging a point onto its neighbour leaves the line without a length and so without strips. They come back when the
  // drag goes on.
  const isStraightened = isDragging ? before.undo.at(-1)!.isStraightened : before.bundle !== null
  const bundle = isStraightened ? straighten(before.volume, line, DRAG_BUDGET_MS) : null
  const history = isDragging ? {} : { undo: [...before.undo, stepOf(before)], redo: [] }
  isDragging = true
  const position = bundle ? clampCprSliceIndex(positionAfter(before, index, bundle), bundle.polyline.length) : before.position
  curve.setState({ line, bundle, position, ...history })
}

/** Makes the strips once more at full quality, for they may be coarse while a point is dragged. */
export function endMove(): void {
  const { volume, line, bundle } = curve.getState()
  if (isDragging && volume && bundle) curve.setState({ bundle: straighten(volume, line) })
  isDragging = false
}

/** Makes the images of the current line, and begins to go along it. */
export function generateCpr(): void {
  const { volume, line, seen } = curve.getState()
  if (!volume || line.length < 2) return
  const bundle = straighten(volume, line)
  curve.setState(begun(bundle, seen))
  if (bundle) setMode('scrub', true)
}

export function setPosition(position: number): void {
  const { bundle, position: before } = curve.getState()
  const next = clampCprSliceIndex(position, bundle?.polyline.length ?? 0)
  if (next !== before) curve.setState({ position: next, seen: bundle?.polyline[next] ?? null })
}

function reverse(from: 'undo' | 'redo', to: 'undo' | 'redo'): void {
  const before = curve.getState()
  const step = before[from].at(-1)
  if (!step || !before.volume) return
  isDragging = false
  const bundle = step.isStraightened ? straighten(before.volume, step.line) : null
  curve.setState({
    line: step.line, ...begun(bundle, before.seen),
    [from]: before[from].slice(0, -1), [to]: [...before[to], stepOf(before)],
  })
  // The other modes need images, and the line can be seen only while drawing.
  if (!bundle) setMode('draw', true)
}

export const undoLine = (): void => reverse('undo', 'redo')
export const redoLine = (): void => reverse('redo', 'undo')
