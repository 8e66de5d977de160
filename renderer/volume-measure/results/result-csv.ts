/** Writes saved lesions as a CSV table. It is the same in every language, so that programs can read it. */
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'

type Column = readonly [name: string, value: (record: VolumeResultRecord) => string | number | undefined]

const COLUMNS: readonly Column[] = [
  ['Name', ({ name }) => name],
  ['Volume (cm3)', ({ volumeCm3 }) => volumeCm3],
  ['Volume (mL)', ({ volumeCm3 }) => volumeCm3],
  ['Method', ({ method }) => method],
  ['Series', ({ seriesDescription }) => seriesDescription],
  ['Slice spacing (mm)', ({ spacingMm }) => spacingMm],
  ['Spacing grade', ({ spacingGrade }) => spacingGrade],
  ['Uncertainty inner (cm3)', ({ uncertainty }) => uncertainty?.innerShellCm3],
  ['Uncertainty outer (cm3)', ({ uncertainty }) => uncertainty?.outerShellCm3],
  ['Major diameter (mm)', ({ diameters, abc }) => diameters?.majorMm ?? abc?.aMm],
  ['Minor diameter (mm)', ({ diameters, abc }) => diameters?.minorMm ?? abc?.bMm],
  ['Height (mm)', ({ diameters, abc }) => diameters?.heightMm ?? abc?.heightMm],
  ['Signal mean', ({ signal }) => signal?.mean],
  ['Signal min', ({ signal }) => signal?.min],
  ['Signal max', ({ signal }) => signal?.max],
  ['Signal unit', ({ signal }) => signal?.unit],
  ['Voxels', ({ voxelCount }) => voxelCount],
  ['Date', ({ createdAt }) => createdAt],
  ['Series Instance UID', ({ seriesInstanceUID }) => seriesInstanceUID],
]

/**
 * Spreadsheets run a text that begins like a formula, and names may come from foreign files. An apostrophe in front
 * prevents this.
 */
function escape(value: string | number | undefined): string {
  if (typeof value !== 'string') return value === undefined ? '' : `${value}`
  const text = /^\s*[=+\-@\t\r]/.test(value) ? `'${value}` : value
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

const row = (cells: readonly (string | number | undefined)[]) => cells.map(escape).join(',')

export const resultsCsv = (records: readonly VolumeResultRecord[]): string =>
  [row(COLUMNS.map(([name]) => name)), ...records.map((record) => row(COLUMNS.map(([, value]) => value(record))))].map((line) => `${line}\r\n`).join('')

export function csvFileName(records: readonly VolumeResultRecord[]): string {
  const name = records.length > 1 ? 'lesions' : (records[0]?.name.replaceAll(/[^\w-]+/g, '_').slice(0, 40) ?? '')
  return `${name || 'lesion'}-volume.csv`
}
