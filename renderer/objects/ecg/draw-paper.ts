/** Draws the page of an ECG, or the part of it that is asked for. */
import type { WaveformGroup } from '#shared/dicom/object-records.ts'
import type { EcgPageLayout, EcgTraceBox } from './ecg-layout.ts'
import type { SheetPart } from './sheet-part.ts'

/** These are the usual colours of ECG paper, in both themes. */
const PAPER = '#fff6f6'
const MINOR_GRID = '#f3c1c8'
const MAJOR_GRID = '#e07a88'
const TRACE = '#1a1a1a'
const TRACE_WIDTH = 1.2
/** Where grid lines lie closer than this, they are left out, since they would only tint the paper. */
const LEAST_GRID_PX = 2

/** Expects a context whose unit is a CSS pixel and whose origin is the corner of the page. */
export function drawPaper(context: CanvasRenderingContext2D, layout: EcgPageLayout, groups: readonly WaveformGroup[], part: SheetPart): void {
  context.fillStyle = PAPER
  context.fillRect(part.x, part.y, part.width, part.height)
  strokeGridLines(context, layout.pad, layout.pxPerMm, part, MINOR_GRID, 0.6)
  strokeGridLines(context, layout.pad, layout.majorGridPx, part, MAJOR_GRID, 1.15)

  context.font = '12px sans-serif'
  context.textBaseline = 'top'
  context.fillStyle = TRACE
  context.fillText(layout.scaleLabel, layout.pad, layout.pad)
  if (layout.calibration) drawPulse(context, layout.calibration)

  context.lineWidth = 1
  context.strokeStyle = MAJOR_GRID
  context.beginPath()
  for (const { x, y, height } of layout.segmentTicks) {
    context.moveTo(x, y)
    context.lineTo(x, y + height)
  }
  context.stroke()

  for (const box of layout.boxes) {
    // Only the horizontal extent is checked, since traces of rows above and below may reach into view.
    if (box.x >= part.x + part.width || box.x + box.width <= part.x) continue
    const samples = groups[box.groupIndex]?.channels[box.channelIndex]?.samples
    if (samples) drawTrace(context, box, samples, part)
  }
}

/** The grid starts at the corner of the paper and continues over its margins. */
function strokeGridLines(context: CanvasRenderingContext2D, origin: number, step: number, part: SheetPart, colour: string, width: number): void {
  if (!(step >= LEAST_GRID_PX)) return
  const firstFrom = (start: number) => origin + Math.max(0, Math.ceil((start - origin) / step)) * step
  context.beginPath()
  for (let x = firstFrom(part.x); x <= part.x + part.width; x += step) {
    context.moveTo(x, part.y)
    context.lineTo(x, part.y + part.height)
  }
  for (let y = firstFrom(part.y); y <= part.y + part.height; y += step) {
    context.moveTo(part.x, y)
    context.lineTo(part.x + part.width, y)
  }
  context.strokeStyle = colour
  context.lineWidth = width
  context.stroke()
}

function drawPulse(context: CanvasRenderingContext2D, { x, baselineY, widthPx, heightPx }: NonNullable<EcgPageLayout['calibration']>): void {
  const top = baselineY - heightPx
  context.beginPath()
  context.moveTo(x, baselineY)
  for (const [share, y] of [[0.2, baselineY], [0.2, top], [0.8, top], [0.8, baselineY], [1, baselineY]] as const) context.lineTo(x + share * widthPx, y)
  context.strokeStyle = TRACE
  context.lineWidth = TRACE_WIDTH
  context.stroke()
}

function drawTrace(context: CanvasRenderingContext2D, box: EcgTraceBox, samples: Float32Array, part: SheetPart): void {
  const { originX, pxPerSample } = box
  const from = Math.max(box.sampleStart, Math.floor((part.x - originX) / pxPerSample) - 1)
  const to = Math.min(box.sampleEnd, Math.ceil((part.x + part.width - originX) / pxPerSample) + 1)
  if (to <= from) return
  context.save()
  context.beginPath()
  // A large beat may leave its row, as on real paper. Cut off, it would pass for a smaller one.
  context.rect(box.x, part.y, box.width, part.height)
  context.clip()
  context.beginPath()
  const yOf = (value: number) => box.baselineY - (value - box.baseline) * box.pxPerUnit
  if (box.useEnvelope) traceRanges(context, box, samples, from, to, yOf)
  else for (let index = from; index < to; index++) if (Number.isFinite(samples[index])) context.lineTo(originX + index * pxPerSample, yOf(samples[index]!))
  context.strokeStyle = TRACE
  context.lineWidth = TRACE_WIDTH
  context.lineJoin = 'round'
  context.stroke()
  context.restore()
}

/**
 * Draws one vertical line for each column of pixels, from the least to the greatest sample, and joins it to the next. A
 * flat part of the trace stays a line.
 */
function traceRanges(
  context: CanvasRenderingContext2D,
  { originX, pxPerSample }: EcgTraceBox,
  samples: Float32Array,
  from: number,
  to: number,
  yOf: (value: number) => number,
): void {
  let last = 0
  for (let index = from; index < to; ) {
    const column = Math.floor(originX + index * pxPerSample)
    let low = Infinity
    let high = -Infinity
    for (; index < to && Math.floor(originX + index * pxPerSample) === column; index++) {
      const sample = samples[index]!
      if (sample < low) low = sample
      if (sample > high) high = sample
    }
    if (low > high) continue
    // The end that is nearer to the column before comes first.
    const ends = Math.abs(last - low) < Math.abs(last - high) ? [low, high] : [high, low]
    for (const end of ends) context.lineTo(column + 0.5, yOf(end))
    last = ends[1]!
  }
}
