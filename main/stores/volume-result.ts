/** Checks saved lesion results that come from a page or a file. Members that are not named here are dropped. */
import { validateBrushMaskRle } from '#shared/lesions/brush-mask.ts'
import { MAX_STUDY_RESULTS } from '#shared/lesions/apply-volume-op.ts'
import { MAX_OUTLINE_HOLES, MAX_POLYGON_POINTS, MAX_RESULT_NAME_CHARS, MAX_STORED_OUTLINES } from '#shared/settings/limits.ts'
import { isPlainRecord, type PlainRecord } from '#shared/plain-record.ts'
import { lastingSeriesUid } from '#shared/studies/series-queries.ts'
import type { KnownFile, LesionVersion, Point2, Polygon, StoredOutline, VolumeResultRecord } from '#shared/lesions/volume-records.ts'

const MAX_UID_CHARS = 128
const MAX_ID_CHARS = 64

/** Trimmed text of 1 to `maxChars` characters. */
export function parseText(value: unknown, maxChars: number): string | undefined {
  const text = typeof value === 'string' ? value.trim() : ''
  return text !== '' && text.length <= maxChars ? text : undefined
}

export const parseUid = (value: unknown) => parseText(value, MAX_UID_CHARS)
export const parseResultId = (value: unknown) => parseText(value, MAX_ID_CHARS)

function cutText(value: unknown, maxChars: number): string | undefined {
  return typeof value === 'string' ? value.slice(0, maxChars) : undefined
}

function cutFilledText(value: unknown, maxChars: number): string | undefined {
  return cutText(typeof value === 'string' ? value.trim() : undefined, maxChars) || undefined
}

function isFinite(value: unknown): value is number {
  return Number.isFinite(value)
}

function oneOf<const T extends string>(value: unknown, allowed: readonly T[]): T | undefined {
  return allowed.find((candidate) => candidate === value)
}

/** The named members, when each is a finite number. */
function parseNumbers<const K extends string>(value: unknown, ...names: K[]): Record<K, number> | undefined {
  if (!isPlainRecord(value) || !names.every((name) => isFinite(value[name]))) return undefined
  return Object.fromEntries(names.map((name) => [name, value[name]])) as Record<K, number>
}

/** Parses each element of a list. Answers undefined if there are too few or too many, or if one of them cannot be parsed. */
function parseAll<T>(values: unknown, [min, max]: readonly [number, number], parse: (value: unknown) => T | undefined): T[] | undefined {
  if (!Array.isArray(values) || values.length < min || values.length > max) return undefined
  const parsed: T[] = []
  for (const value of values) {
    const one = parse(value)
    if (one === undefined) return undefined
    parsed.push(one)
  }
  return parsed
}

function parsePoint(value: unknown): Point2 | undefined {
  return Array.isArray(value) && isFinite(value[0]) && isFinite(value[1]) ? [value[0], value[1]] : undefined
}

function parsePolygon(value: unknown): Polygon | undefined {
  return parseAll(value, [3, MAX_POLYGON_POINTS], parsePoint)
}

function parseOutline(value: unknown): StoredOutline | undefined {
  if (!isPlainRecord(value)) return undefined
  const sopInstanceUID = parseUid(value.sopInstanceUID)
  const outer = parsePolygon(value.outer)
  const holes = parseAll(value.holes, [0, MAX_OUTLINE_HOLES], parsePolygon)
  if (!sopInstanceUID || !outer || !holes) return undefined
  if (value.brushMaskRle === undefined) return { sopInstanceUID, outer, holes }
  const brushMaskRle = validateBrushMaskRle(value.brushMaskRle)
  return brushMaskRle && { sopInstanceUID, outer, holes, brushMaskRle }
}

function parseSliceRange(value: unknown): VolumeResultRecord['abcSlices'] {
  if (!isPlainRecord(value)) return undefined
  const firstSop = parseUid(value.firstSop)
  const lastSop = parseUid(value.lastSop)
  return firstSop && lastSop ? { firstSop, lastSop } : undefined
}

function parseAbcLine(value: unknown): NonNullable<VolumeResultRecord['abcLines']>[number] | undefined {
  if (!isPlainRecord(value)) return undefined
  const axis = oneOf(value.axis, ['a', 'b'])
  const sopInstanceUID = parseUid(value.sopInstanceUID)
  const p1 = parsePoint(value.p1)
  const p2 = parsePoint(value.p2)
  return axis && sopInstanceUID && p1 && p2 ? { axis, sopInstanceUID, p1, p2 } : undefined
}

function parseSignal(value: unknown): VolumeResultRecord['signal'] {
  const figures = parseNumbers(value, 'mean', 'min', 'max')
  const unit = oneOf((value as PlainRecord | null | undefined)?.unit, ['HU', 'signal'])
  return figures && unit ? { ...figures, unit } : null
}

function wholeCount(value: number): number {
  return Math.max(0, Math.floor(value))
}

function parseThreshold(value: unknown): VolumeResultRecord['threshold'] {
  const range = parseNumbers(value, 'low', 'high', 'sliderMin', 'sliderMax')
  if (!range) return undefined
  const { seed, seedValue, boxPx } = value as PlainRecord
  const point = parseNumbers(seed, 'slice0', 'x', 'y')
  return {
    seed: point ? { ...point, slice0: wholeCount(point.slice0) } : null,
    seedValue: isFinite(seedValue) ? seedValue : null,
    ...range,
    boxPx: parseNumbers(boxPx, 'x0', 'y0', 'x1', 'y1') ?? null,
  }
}

export function parseVolumeResult(value: unknown): VolumeResultRecord | undefined {
  if (!isPlainRecord(value)) return undefined
  const id = cutFilledText(value.id, MAX_ID_CHARS)
  const name = cutFilledText(value.name, MAX_RESULT_NAME_CHARS)
  const color = cutFilledText(value.color, 64)
  const method = oneOf(value.method, ['abc', 'slice', 'auto'])
  const createdAt = cutText(value.createdAt, 40)
  // Earlier versions stored the name that the series had while another one with its UID was open.
  const seriesInstanceUID = typeof value.seriesInstanceUID === 'string' ? lastingSeriesUid(value.seriesInstanceUID).slice(0, MAX_UID_CHARS) : undefined
  const seriesDescription = cutText(value.seriesDescription, 256)
  const spacingGrade = oneOf(value.spacingGrade, ['good', 'estimate', 'rough'])
  const { volumeCm3, spacingMm, voxelCount } = value
  if (!id || !name || !color || !method || !spacingGrade) return undefined
  if (createdAt === undefined || seriesInstanceUID === undefined || seriesDescription === undefined) return undefined
  if (!isFinite(volumeCm3) || !isFinite(spacingMm) || !isFinite(voxelCount)) return undefined
  const outlines = parseAll(value.outlines, [0, MAX_STORED_OUTLINES], parseOutline)
  if (!outlines) return undefined

  const abc = parseNumbers(value.abc, 'aMm', 'bMm', 'heightMm')
  const abcSlices = method === 'abc' ? parseSliceRange(value.abcSlices) : undefined
  const abcLines = method === 'abc' ? parseAll(value.abcLines, [1, 2], parseAbcLine) : undefined
  const threshold = method === 'auto' ? parseThreshold(value.threshold) : undefined
  // For a short time, files named only those of the grown images that have no outline any more.
  const rubbedOut = parseAll(value.rubbedOut, [0, MAX_STORED_OUTLINES], parseUid)
  const grownOn = parseAll(value.grownOn, [0, MAX_STORED_OUTLINES], parseUid)
    ?? (rubbedOut && [...new Set([...outlines.map(({ sopInstanceUID }) => sopInstanceUID), ...rubbedOut])])
  const patient = parseText(value.patient, MAX_ID_CHARS)
  return {
    id, name, color, method, createdAt, volumeCm3, seriesInstanceUID, seriesDescription, spacingMm, spacingGrade,
    uncertainty: parseNumbers(value.uncertainty, 'innerShellCm3', 'outerShellCm3') ?? null,
    diameters: parseNumbers(value.diameters, 'majorMm', 'minorMm', 'heightMm') ?? null,
    ...(abc && { abc }),
    ...(abcSlices && { abcSlices }),
    ...(abcLines && { abcLines }),
    signal: parseSignal(value.signal),
    voxelCount: wholeCount(voxelCount),
    outlines,
    ...(grownOn && { grownOn }),
    ...(threshold && { threshold }),
    ...(patient && { patient }),
  }
}

function parseVersion(value: unknown): LesionVersion | undefined {
  if (!isPlainRecord(value)) return undefined
  const { id, createdAt, name } = value
  return typeof id === 'string' && typeof createdAt === 'string' && typeof name === 'string' ? { id, createdAt, name } : undefined
}

export function parseKnownFile(value: unknown): KnownFile | undefined {
  if (!isPlainRecord(value) || typeof value.remember !== 'boolean') return undefined
  const versions = parseAll(value.versions, [0, MAX_STUDY_RESULTS], parseVersion)
  return versions && { remember: value.remember, versions }
}
