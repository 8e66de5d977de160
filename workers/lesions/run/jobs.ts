/**
 * All long jobs on lesions by their names. They have no side effects and take and answer plain data, so that a thread
 * can do them as well as the page itself.
 */
import { bodyOf, type LesionSlice } from '../body/body.ts'
import { partsOf } from '../body/parts.ts'
import { ringsOf } from '../body/rings.ts'
import { bodyFiguresOf } from '../body/body-figures.ts'
import { regionsBetween, type Gap } from '../body/region-between.ts'
import { surfaceOfParts } from '../body/surface.ts'
import { storedPiecesOf } from '../drawing/stored-outlines.ts'
import { grow } from '../growing/grow.ts'
import { smoothAll } from '../growing/smooth-outline.ts'

/** `share` is the part of the job that is done, from 0 to 1. */
export type OnProgress = (share: number) => void

const JOBS = {
  between: (gaps: readonly Gap[]) => gaps.map(regionsBetween),
  body: (slices: readonly LesionSlice[]) => bodyOf(slices),
  figures: bodyFiguresOf,
  parts: partsOf,
  rings: ringsOf,
  surface: surfaceOfParts,
  toStore: storedPiecesOf,
  grow,
  smooth: smoothAll,
} satisfies Record<string, (input: never, onProgress: OnProgress) => unknown>

export type JobName = keyof typeof JOBS
export type JobInput<Name extends JobName> = Parameters<(typeof JOBS)[Name]>[0]
export type JobResult<Name extends JobName> = ReturnType<(typeof JOBS)[Name]>

export function doJob<Name extends JobName>(name: Name, input: JobInput<Name>, onProgress: OnProgress): JobResult<Name> {
  // TypeScript cannot see that the function found under `name` takes the input of that same name.
  return (JOBS[name] as unknown as (given: JobInput<Name>, onProgress: OnProgress) => JobResult<Name>)(input, onProgress)
}
