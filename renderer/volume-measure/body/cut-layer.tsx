/*
 * Paints the cut of a lesion body on a canvas laid over a rebuilt view. Each draw sizes the canvas
 * to its parent, asks the view where neighbouring squares lie in the patient, and turns that into
 * a plane in stack coordinates. `cutThrough` then sorts the squares within the area the body can
 * cover, and the result is painted in two opacities. The layer also hands a copy of the canvas to
 * pictures taken of the view.
 */
import { useLayoutEffect, useRef } from 'react'
import { minus, type Vector3 } from '#shared/geometry/vectors.ts'
import { addPictureLayer, cellView, followPictures } from '../../imaging/index.ts'
import { colourParts, endAll, keepDrawn } from '../../ui/index.ts'
import styles from './cut-layer.module.css'
import { BORDER, cutThrough, INSIDE, type CutArea, type CutPlane } from './cut-through.ts'
import { placeInPatient, placeInStack, type StackAxes } from './stack-axes.ts'
import type { PlacedBody } from './use-lesion-body.ts'

/** The picture of the cut consists of squares of this many px. */
const CELL = 2
/** The opacity of area and border, from 0 to 255. */
const FILL = 64
const LINE = 217

type CutLayerProps = {
  readonly viewportId: string
  readonly placed: PlacedBody
  readonly color: string
}

/** Shows on a rebuilt plane where it cuts through a lesion. */
export function CutLayer({ viewportId, placed, color }: CutLayerProps) {
  const layer = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const canvas = layer.current!
    const draw = () => drawCut(canvas, viewportId, placed, color)
    keepDrawn(canvas, draw)
    return endAll([
      followPictures(viewportId, draw),
      addPictureLayer(viewportId, {
        above: 'drawings',
        take({ measurements }) {
          if (!measurements) return undefined
          draw()
          // Drawing again resizes and clears the canvas, so the returned function paints from a
          // copy that later draws cannot change.
          const copy = new OffscreenCanvas(canvas.width, canvas.height)
          copy.getContext('2d')!.drawImage(canvas, 0, 0)
          return (context) => {
            context.imageSmoothingEnabled = false
            context.drawImage(copy, 0, 0, copy.width * CELL, copy.height * CELL)
          }
        },
      }),
    ])
  }, [viewportId, placed, color])
  return <canvas ref={layer} aria-hidden className={styles.cut} />
}

function drawCut(canvas: HTMLCanvasElement, viewportId: string, { body, axes }: PlacedBody, color: string): void {
  const { left, top, width, height } = canvas.parentElement!.getBoundingClientRect()
  // At least one square each way, because `drawImage` throws on a canvas without width or height.
  // Rounding up covers the last partial square: 101 px give 51 columns, shown 102 px wide.
  const [columns, rows] = [Math.max(1, Math.ceil(width / CELL)), Math.max(1, Math.ceil(height / CELL))]
  // Setting the size also clears the canvas.
  Object.assign(canvas, { width: columns, height: rows })
  Object.assign(canvas.style, { width: `${columns * CELL}px`, height: `${rows * CELL}px` })
  const view = cellView(viewportId)
  // Leaving only after the resize matters: it has already wiped any earlier cut.
  if (!view?.isRebuilt) return
  const placeAt = (column: number, row: number) => {
    const point = view.patientPointAt({ clientX: left + column * CELL, clientY: top + row * CELL })
    return point && placeInStack(axes, point)
  }
  // These are corners of squares, not middles, because `cutThrough` adds the half square itself.
  const [start, right, down] = [placeAt(0, 0), placeAt(1, 0), placeAt(0, 1)]
  const area = areaOf(body, axes, view.placeOf, columns, rows)
  if (!start || !right || !down || !area) return
  const plane: CutPlane = { start, right: minus(right, start), down: minus(down, start) }
  const colour = colourParts(color)
  const [fill, line] = [[...colour, FILL], [...colour, LINE]]
  const picture = new ImageData(area.width, area.height)
  for (const [at, cell] of cutThrough(body, plane, area).entries()) {
    if (cell === INSIDE || cell === BORDER) picture.data.set(cell === BORDER ? line : fill, at * 4)
  }
  canvas.getContext('2d')!.putImageData(picture, area.left, area.top)
}

/** The squares that the body can cover. Undefined if none of them is in sight. */
function areaOf({ from, step, size }: PlacedBody['body'], axes: StackAxes, placeOf: (point: Vector3) => readonly [number, number] | undefined, columns: number, rows: number): CutArea | undefined {
  // Each bit of `corner` picks the near or far end on one axis: 5 is binary 101, so far on axes 0
  // and 2 and near on axis 1.
  const corners = Array.from({ length: 8 }, (_, corner) =>
    placeOf(placeInPatient(axes, from.map((start, axis) => start + ((corner >> axis) & 1) * size[axis]! * step[axis]!) as unknown as Vector3)))
  // A corner without a place becomes NaN, which spreads through min and max, so the last
  // comparison fails and the answer is undefined.
  const [xs, ys] = [0, 1].map((axis) => corners.map((place) => (place?.[axis] ?? NaN) / CELL)) as [number[], number[]]
  const [left, top] = [Math.max(0, Math.floor(Math.min(...xs)) - 1), Math.max(0, Math.floor(Math.min(...ys)) - 1)]
  // One square of margin is added before clipping: corners from 10.3 to 14.2 give left 9 and right
  // 16.
  const [right, bottom] = [Math.min(columns, Math.ceil(Math.max(...xs)) + 1), Math.min(rows, Math.ceil(Math.max(...ys)) + 1)]
  return right > left && bottom > top ? { left, top, width: right - left, height: bottom - top } : undefined
}
