/** Makes the shapes of all lesions on one image, in pixels of that image. */
import { createStore } from 'zustand/vanilla'
import type { Polygon, VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { piecesOf } from '../../../workers/lesions/drawing/pieces.ts'
import type { Region } from '../../../workers/lesions/region.ts'
import type { ImageUid, Lesion, Line } from '../../lesions/index.ts'
import { lengthOf } from '../measured/lesion-figures.ts'
import { INACTIVE_LESION_FILL_FACTOR, USUAL_FILL } from '../measured/lesion-limits.ts'
import type { Measured } from '../measured/measured-cell.ts'
import { ghostOn } from './ghosts.ts'

type Paint = Readonly<Record<string, string | number>>

export type Shape = {
  readonly path: string
  readonly paint: Paint
  /** What the user can take hold of with a press on the shape: a ghost, or one end of a diameter or the whole of it. */
  readonly takes?: 'ghost' | `${'a' | 'b'}-${'from' | 'to' | 'line'}`
}

export type LineLabel = { readonly line: Line; readonly axis: 'a' | 'b'; readonly mm: number | undefined; readonly color: string }

/** How opaque outlines are filled, from 0 to 1. One value for all cells. */
export const outlineFill = createStore(() => USUAL_FILL)

export const openPath = (points: Polygon): string => (points.length > 0 ? `M${points.map(([x, y]) => `${x} ${y}`).join('L')}` : '')
const closedPath = (ring: Polygon) => `${openPath(ring)}Z`
/** A path without length. Drawn with round ends it is a dot that has the same size at any zoom. */
export const dot = ([x, y]: readonly [number, number]): string => `M${x} ${y}h0`

type Outline = { readonly path: string; readonly rings: readonly Polygon[] }

/** The outlines of regions. They stay valid, since a region is never changed in place. */
const outlines = new WeakMap<Region, Outline>()

function outlineOf(region: Region): Outline {
  const known = outlines.get(region)
  if (known) return known
  const rings = piecesOf(region).flatMap(({ outer, holes }) => [outer, ...holes])
  const outline = { path: rings.map(closedPath).join(''), rings }
  outlines.set(region, outline)
  return outline
}

const GHOST: Paint = { fill: 'rgba(45, 212, 191, 0.12)', stroke: '#2dd4bf', 'stroke-width': 2, 'stroke-dasharray': '6 4' }
const ghostOfOther = (color: string): Paint =>
  ({ fill: color, 'fill-opacity': 0.08, stroke: color, 'stroke-opacity': 0.7, 'stroke-width': 1, 'stroke-dasharray': '5 4' })
const savedPaint = (color: string): Paint => ({ fill: color, 'fill-opacity': 0.12, stroke: color, 'stroke-opacity': 0.95, 'stroke-width': 1.75 })

/** The shapes from bottom to top. The active lesion is drawn above the others. */
export function shapesOn(image: ImageUid, cell: Measured, isOpen: boolean): readonly Shape[] {
  const { activeId } = cell
  const lesions = cell.lesions.filter(({ isHidden }) => !isHidden)
  const [others, active] = [lesions.filter(({ id }) => id !== activeId), lesions.filter(({ id }) => id === activeId)]
  return [...others, ...active].flatMap((lesion) => shapesOf(lesion, image, cell, isOpen))
}

function shapesOf(lesion: Lesion, image: ImageUid, { activeId, stack }: Measured, isOpen: boolean): readonly Shape[] {
  const { id, color, drawing } = lesion
  const isActive = id === activeId
  const region = drawing.regions.get(image)
  const ghost = isOpen ? ghostOn(lesion, stack, image) : undefined
  const fill = outlineFill.getState() * (isActive ? 1 : INACTIVE_LESION_FILL_FACTOR)
  const lines = (['a', 'b'] as const).flatMap((axis): Shape[] => {
    const line = drawing.lines[axis]
    if (line?.image !== image) return []
    const paint: Paint = { fill: 'none', stroke: color, 'stroke-width': isActive ? 2 : 1 }
    const canMove = isActive && isOpen
    const ends = canMove ? (['from', 'to'] as const) : []
    const path = openPath([line.from, line.to])
    return [
      { path, paint },
      // The line itself is too thin to be hit.
      ...(canMove ? [{ path, paint: { fill: 'none', stroke: 'transparent', 'stroke-width': 9 }, takes: `${axis}-line` } as const] : []),
      ...ends.map((end): Shape => ({ path: dot(line[end]), paint: { ...paint, 'stroke-width': 9, 'stroke-linecap': 'round' }, takes: `${axis}-${end}` })),
    ]
  })
  return [
    ...(region ? [{ path: outlineOf(region).path, paint: { fill: color, 'fill-opacity': fill, stroke: color, 'stroke-width': isActive ? 1.5 : 1 } }] : []),
    ...(ghost ? [{ path: outlineOf(ghost).path, ...(isActive ? { paint: GHOST, takes: 'ghost' as const } : { paint: ghostOfOther(color) }) }] : []),
    ...lines,
  ]
}

/** The shapes of saved lesions that the user wants to see beside those of the cell. */
export const savedShapesOn = (image: ImageUid, saved: readonly VolumeResultRecord[]): readonly Shape[] =>
  saved.flatMap(({ color, outlines, abcLines = [] }) => [
    ...outlines.filter(({ sopInstanceUID }) => sopInstanceUID === image)
      .map(({ outer, holes }) => ({ path: [outer, ...holes].map(closedPath).join(''), paint: savedPaint(color) })),
    ...abcLines.filter(({ sopInstanceUID }) => sopInstanceUID === image)
      .map(({ p1, p2 }) => ({ path: openPath([p1, p2]), paint: { ...savedPaint(color), fill: 'none' } })),
  ])

export const labelsOn = (image: ImageUid, { lesions, stack }: Measured): readonly LineLabel[] =>
  lesions.flatMap(({ color, drawing, isHidden }) => (isHidden ? [] : ['a', 'b'] as const).flatMap((axis) => {
    const line = drawing.lines[axis]
    return line?.image === image ? [{ line, axis, mm: lengthOf(line, stack), color }] : []
  }))

/** The outlines on the image, which no text must cross. */
export const ringsOn = (image: ImageUid, { lesions }: Measured, saved: readonly VolumeResultRecord[]): readonly Polygon[] => [
  ...lesions.flatMap(({ drawing }) => {
    const region = drawing.regions.get(image)
    return region ? outlineOf(region).rings : []
  }),
  ...saved.flatMap(({ outlines: own }) => own.filter(({ sopInstanceUID }) => sopInstanceUID === image).flatMap(({ outer, holes }) => [outer, ...holes])),
]
