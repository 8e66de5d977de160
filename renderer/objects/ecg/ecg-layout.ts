/** Lays an ECG out on a page of standard paper, in CSS pixels. This needs no samples, so it can be repeated at any time. */
import type { WaveformGroup } from '#shared/dicom/object-records.ts'
import { GRID_SLOT, standardLeads } from './leads.ts'
import { fitEcgPageZoom } from './zoom.ts'

const CSS_PX_PER_MM = 96 / 25.4
const ECG_MAJOR_GRID_MM = 5
const ECG_LEAD_ROW_MM = 40
const ECG_PAD_MM = 2
const ECG_COLUMN_SECONDS = 2.5
const ECG_CALIBRATION_SECONDS = 0.2
/** The height of the line of text above the calibration pulse. It does not grow with the paper. */
const ECG_HEADER_LABEL_PX = 20
/** With more samples than this to a pixel, a trace is drawn as the range that its samples cover. */
const ECG_ENVELOPE_SAMPLES_PER_PIXEL = 2
/** The share of its row that a trace without calibration fills. */
const UNCALIBRATED_SHARE = 0.8

type EcgLayoutChannel = {
  readonly label: string
  readonly calibrated: boolean
  readonly sampleCount: number
  /** The least and the greatest sample. Only channels without calibration have it. */
  readonly range?: readonly [low: number, high: number]
}
export type EcgLayoutGroup = Pick<WaveformGroup, 'samplingFrequencyHz' | 'durationSeconds'> & { readonly channels: readonly EcgLayoutChannel[] }

export type EcgLayoutInput = {
  readonly groups: readonly EcgLayoutGroup[]
  readonly containerWidth: number
  readonly containerHeight: number
  /** "begin" fits the page, too, unless that would make it too small to read. */
  readonly zoom: number | 'fit' | 'begin'
  readonly paperSpeedMmPerS: number
  readonly gainMmPerUnit: number
}

export type EcgTraceBox = {
  /** The name of the lead as the file states it. */
  readonly label: string
  readonly groupIndex: number
  readonly channelIndex: number
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  /** Where the first sample of the recording would be drawn. */
  readonly originX: number
  /** The first sample in the box, and the one behind its last sample. */
  readonly sampleStart: number
  readonly sampleEnd: number
  readonly pxPerSample: number
  /**
   * The height at which the value `baseline` is drawn. That value is zero or, for a trace without calibration, the
   * middle of its range.
   */
  readonly baselineY: number
  readonly baseline: number
  readonly pxPerUnit: number
  readonly useEnvelope: boolean
}

export type EcgPageLayout = {
  readonly mode: 'standard12' | 'stack'
  readonly boxes: readonly EcgTraceBox[]
  readonly zoom: number
  readonly pxPerMm: number
  readonly majorGridPx: number
  readonly contentWidth: number
  readonly contentHeight: number
  /** The margin before the paper begins, in both directions. */
  readonly pad: number
  /** Where the first row of traces begins. */
  readonly gridTop: number
  readonly scaleLabel: string
  /** The pulse that shows how high a millivolt is. Absent when no trace is calibrated. */
  readonly calibration?: { readonly x: number; readonly baselineY: number; readonly widthPx: number; readonly heightPx: number }
  /** The short strokes that separate the columns of leads. */
  readonly segmentTicks: readonly { readonly x: number; readonly y: number; readonly height: number }[]
}

/** Reduces waveforms to what the layout has to know of them. */
export function toLayoutGroups(groups: readonly WaveformGroup[]): readonly EcgLayoutGroup[] {
  return groups.map(({ samplingFrequencyHz, durationSeconds, channels }) => ({
    samplingFrequencyHz,
    durationSeconds,
    channels: channels.map(({ label, calibrated, samples }) => ({
      label,
      calibrated,
      sampleCount: samples.length,
      range: calibrated ? undefined : rangeOf(samples),
    })),
  }))
}

function rangeOf(samples: Float32Array): readonly [number, number] {
  let low = Infinity
  let high = -Infinity
  for (const sample of samples) {
    if (sample < low) low = sample
    if (sample > high) high = sample
  }
  return low <= high ? [low, high] : [0, 0]
}

/** Some machines add the median beat of each lead, which makes the page four times as high. The recording itself stands above them. */
const hasMedianBeats = ([recording, ...others]: readonly EcgLayoutGroup[]): boolean =>
  others.some(({ channels, durationSeconds }) => channels.length === recording!.channels.length && durationSeconds < ECG_COLUMN_SECONDS)

export function layoutEcg(input: EcgLayoutInput): EcgPageLayout {
  if (typeof input.zoom === 'number') return layoutAt(input, input.zoom)
  const { contentWidth, contentHeight } = layoutAt(input, 1)
  // Everything on the page grows with the zoom, except for the line of text.
  const sheet = { width: contentWidth, height: contentHeight - ECG_HEADER_LABEL_PX }
  const height = input.zoom === 'begin' && hasMedianBeats(input.groups) ? Infinity : input.containerHeight
  return layoutAt(input, fitEcgPageZoom(sheet, { width: input.containerWidth, height }, ECG_HEADER_LABEL_PX))
}

function layoutAt({ groups, paperSpeedMmPerS, gainMmPerUnit }: EcgLayoutInput, zoom: number): EcgPageLayout {
  const pxPerMm = CSS_PX_PER_MM * zoom
  const pxPerSecond = paperSpeedMmPerS * pxPerMm
  const pad = ECG_PAD_MM * pxPerMm
  const rowHeight = ECG_LEAD_ROW_MM * pxPerMm
  const columnWidth = ECG_COLUMN_SECONDS * pxPerSecond
  const pulseHeight = gainMmPerUnit * pxPerMm
  const headerHeight = pulseHeight + ECG_HEADER_LABEL_PX
  const gridTop = pad + headerHeight

  const boxes: EcgTraceBox[] = []
  let rows = 0
  let paperWidth = columnWidth
  const addBox = (groupIndex: number, channelIndex: number, row: number, x: number, width: number, timeStart: number, timeEnd: number) => {
    const { samplingFrequencyHz, channels } = groups[groupIndex]!
    const { label, sampleCount, range } = channels[channelIndex]!
    const y = gridTop + row * rowHeight
    const pxPerSample = samplingFrequencyHz > 0 ? pxPerSecond / samplingFrequencyHz : 0
    const sampleEnd = Math.min(sampleCount, Math.ceil(timeEnd * samplingFrequencyHz))
    const [low, high] = range ?? [0, 0]
    boxes.push({
      label, groupIndex, channelIndex, x, y, width, height: rowHeight,
      originX: x - timeStart * pxPerSecond,
      sampleStart: Math.min(sampleEnd, Math.floor(timeStart * samplingFrequencyHz)),
      sampleEnd,
      pxPerSample,
      baselineY: y + rowHeight / 2,
      baseline: (low + high) / 2,
      pxPerUnit: range ? (high > low ? (rowHeight * UNCALIBRATED_SHARE) / (high - low) : 0) : pulseHeight,
      useEnvelope: pxPerSample > 0 && 1 / pxPerSample > ECG_ENVELOPE_SAMPLES_PER_PIXEL,
    })
  }
  /** Adds a row with the whole recording of one channel. */
  const addStrip = (groupIndex: number, channelIndex: number, leastWidth: number) => {
    const duration = Math.max(0, groups[groupIndex]!.durationSeconds)
    const width = Math.max(duration * pxPerSecond, leastWidth)
    addBox(groupIndex, channelIndex, rows, pad, width, 0, duration)
    paperWidth = Math.max(paperWidth, width)
    rows++
  }
  const addStrips = (from: number, leastWidth: number) => {
    for (const [index, { channels }] of groups.entries()) if (index >= from) for (const channel of channels.keys()) addStrip(index, channel, leastWidth)
  }

  const leads = standardLeads(groups[0]?.channels.map(({ label }) => label) ?? [])
  if (leads) {
    // In a short recording the last leads would have no beat, so all leads are shown from its beginning.
    const isLong = groups[0]!.durationSeconds > 3.5 * ECG_COLUMN_SECONDS
    for (const [channel, lead] of leads.entries()) {
      const [row, column] = GRID_SLOT[lead]
      const start = isLong ? column * ECG_COLUMN_SECONDS : 0
      addBox(0, channel, row, pad + column * columnWidth, columnWidth, start, start + ECG_COLUMN_SECONDS)
    }
    rows = 3
    paperWidth = 4 * columnWidth
    if (groups.slice(1).some(({ channels }) => channels.length > 0)) addStrips(1, columnWidth)
    else addStrip(0, leads.indexOf('II'), columnWidth)
  } else addStrips(0, 1)

  const hasScale = groups.some(({ channels }) => channels.some(({ calibrated }) => calibrated))
  return {
    mode: leads ? 'standard12' : 'stack',
    boxes,
    zoom,
    pxPerMm,
    majorGridPx: ECG_MAJOR_GRID_MM * pxPerMm,
    contentWidth: pad + paperWidth + pad,
    contentHeight: gridTop + Math.max(rows, 1) * rowHeight + pad,
    pad,
    gridTop,
    scaleLabel: `${paperSpeedMmPerS} mm/s${hasScale ? `  ${gainMmPerUnit} mm/mV` : ''}`,
    ...(hasScale
      ? { calibration: { x: pad, baselineY: gridTop - 2, widthPx: ECG_CALIBRATION_SECONDS * pxPerSecond, heightPx: pulseHeight } }
      : {}),
    segmentTicks: leads
      ? [0, 1, 2, 3, 4].map((column) => ({ x: pad + column * columnWidth, y: gridTop, height: Math.min(8, 0.15 * rowHeight) }))
      : [],
  }
}
