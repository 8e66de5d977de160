/** What one pixel measures, stores and shows: the text beside the pointer and beside a probe. */
import { formatNumber } from '../../ui/index.ts'

export type PixelSample = {
  /** After the modality's rescale. */
  readonly value: number
  /** 'HU' and the like; may be empty. */
  readonly unit: string
  /** Column and row, or millimetres from the corner of a calibrated ultrasound image. */
  readonly x: number
  readonly y: number
  readonly coordinateUnit?: 'mm'
  /** Grey images only. */
  readonly grey?: {
    readonly stored: number
    /** 0 to 255; null where the way from value to grey is not linear. */
    readonly displayed: number | null
  }
}

export function formatReadout(
  sample: PixelSample,
  language: string,
  /** Only for what is stored and shown. */
  labels?: { readonly raw: string; readonly display: string },
): string {
  const number = (value: number, decimals: number) => formatNumber(value, { decimals }, language)
  const unit = sample.unit.trim()
  const isHounsfield = unit === 'HU'
  const value = number(sample.value, isHounsfield ? 0 : 1)
  const place = sample.coordinateUnit
    ? `(${number(sample.x, 1)} × ${number(sample.y, 1)} ${sample.coordinateUnit})`
    : `(${sample.x}, ${sample.y})`
  const measured = isHounsfield ? `HU: ${value}` : unit && unit.toLowerCase() !== 'raw' ? `${value} ${unit}` : value
  if (!sample.grey || !labels) return `${measured} ${place}`

  const { stored, displayed } = sample.grey
  const storedText = Number.isInteger(stored) ? String(stored) : number(stored, 2)
  return `${measured} ${place}\n${labels.raw} ${storedText} · ${labels.display} ${displayed ?? '—'}`
}
