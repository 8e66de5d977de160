/** The stored form of a brush mask: run lengths of unset and set pixels over a crop of the image. */
import { MAX_BRUSH_MASK_PIXELS, MAX_BRUSH_MASK_SIDE } from '../settings/limits.ts'
import { isPlainRecord } from '../plain-record.ts'
import type { BrushMaskRle } from './volume-records.ts'

const ALLOWED_BRUSH_RESOLUTIONS: readonly unknown[] = [1, 2, 4, 8]

function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0
}

function sumOf(runs: readonly number[]): number {
  return runs.reduce((sum, run) => sum + run, 0)
}

/** Answers the mask with its known members alone, or undefined unless its runs fill the crop exactly. */
export function validateBrushMaskRle(value: unknown): BrushMaskRle | undefined {
  if (!isPlainRecord(value)) return undefined
  const { x, y, width, height, runs, resolution, startsWithOne } = value
  if (!isCount(x) || !isCount(y) || !isCount(width) || !isCount(height)) return undefined
  if (width > MAX_BRUSH_MASK_SIDE || height > MAX_BRUSH_MASK_SIDE || width * height > MAX_BRUSH_MASK_PIXELS) return undefined
  if (!Array.isArray(runs) || runs.length === 0 || !runs.every(isCount) || sumOf(runs) !== width * height) return undefined
  if (resolution !== undefined && !ALLOWED_BRUSH_RESOLUTIONS.includes(resolution)) return undefined
  return {
    x, y, width, height, runs,
    ...(resolution !== undefined && { resolution: resolution as NonNullable<BrushMaskRle['resolution']> }),
    ...(startsWithOne === true && { startsWithOne }),
  }
}
