/** Writes the value of one pixel, as it stands beside the pointer and beside a probe. */
import { RAW } from '../../imaging/index.ts'
import { formatMeasured, formatNumber, formatValue } from '../../ui/index.ts'
import { pixelValue } from './measured-number.ts'

export type PixelSample = {
  /** The stored number after the file's rescale, such as Hounsfield units in CT. Absent where the pixel has a colour. */
  readonly value?: number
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
  const { unit } = sample
  const position = sample.coordinateUnit
    ? `(x ${formatMeasured(sample.x, language)} · y ${formatMeasured(sample.y, language)} ${sample.coordinateUnit})`
    : `(${sample.x}, ${sample.y})`
  if (sample.value === undefined) return position
  const value = pixelValue(sample.value, unit, { language })
  const measured = unit === 'HU' ? `HU: ${value}` : unit && unit !== RAW ? `${value} ${unit}` : value
  if (!sample.grey || !labels) return `${measured} ${position}`

  const { stored, displayed } = sample.grey
  const isSmall = Math.abs(stored) < 1
  const storedText = Number.isInteger(stored) ? String(stored) : isSmall ? formatValue(stored, language) : formatNumber(stored, { decimals: 2 }, language)
  return `${measured} ${position}\n${labels.raw} ${storedText} · ${labels.display} ${displayed ?? '—'}`
}
