/** Writes the value of one pixel, as it stands beside the pointer and beside a probe. */
import { RAW } from '../../imaging/index.ts'
import { formatNumber } from '../../ui/index.ts'

export type PixelSample = {
  /** The stored number after the file's rescale, such as Hounsfield units in CT. */
  readonly value: number
  /** The unit of the value, such as 'HU'. It may be empty, or `RAW`. */
  readonly unit: string
  /** Column and row, or distances in mm if `coordinateUnit` says so, as on a calibrated ultrasound image. */
  readonly x: number
  readonly y: number
  readonly coordinateUnit?: 'mm'
  /** Absent for images in colour. */
  readonly grey?: {
    readonly stored: number
    /** The grey on screen, from 0 to 255. Null where it does not follow from the window alone. */
    readonly displayed: number | null
  }
}

export function formatReadout(
  sample: PixelSample,
  language: string,
  /** Words for the stored number and the grey on screen. Without them the text has only the value and its position. */
  labels?: { readonly raw: string; readonly display: string },
): string {
  const number = (value: number, decimals: number) => formatNumber(value, { decimals }, language)
  const { unit } = sample
  const isHounsfield = unit === 'HU'
  const value = number(sample.value, isHounsfield ? 0 : 1)
  const position = sample.coordinateUnit
    ? `(${number(sample.x, 1)} × ${number(sample.y, 1)} ${sample.coordinateUnit})`
    : `(${sample.x}, ${sample.y})`
  const measured = isHounsfield ? `HU: ${value}` : unit && unit !== RAW ? `${value} ${unit}` : value
  if (!sample.grey || !labels) return `${measured} ${position}`

  const { stored, displayed } = sample.grey
  const storedText = Number.isInteger(stored) ? String(stored) : number(stored, 2)
  return `${measured} ${position}\n${labels.raw} ${storedText} · ${labels.display} ${displayed ?? '—'}`
}
