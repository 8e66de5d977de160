/**
 * The long work on lesions, by name: functions without side effects, which a worker or the page itself can run. What they
 * take and answer are plain records and typed arrays.
 */
import { bodyOf } from '../body/body.ts'
import { partsOf } from '../body/parts.ts'
import { ringsOf } from '../body/rings.ts'
import { bodyFiguresOf } from '../body/body-figures.ts'
import { regionsBetween, type Gap } from '../body/region-between.ts'
import { surfaceOfParts } from '../body/surface.ts'
import { grow } from '../growing/grow.ts'
import { smoothAll } from '../growing/smooth-outline.ts'

/** From 0 to 1. */
export type OnProgress = (share: number) => void

const JOBS = {
  between: (gaps: readonly Gap[]) => gaps.map(regionsBetween),
  body: bodyOf,
  figures: bodyFiguresOf,
  parts: partsOf,
  rings: ringsOf,
  surface: surfaceOfParts,
  grow,
  smooth: smoothAll,
} satisfies Record<string, (input: never, onProgress: OnProgress) => unknown>

export type JobName = keyof typeof JOBS
export type JobInput<Name extends JobName> = Parameters<(typeof JOBS)[Name]>[0]
export type JobResult<Name extends JobName> = ReturnType<(typeof JOBS)[Name]>

export function doJob<Name extends JobName>(name: Name, input: JobInput<Name>, onProgress: OnProgress): JobResult<Name> {
  // The table holds for each name the function whose input and result these are.
  return (JOBS[name] as unknown as (given: JobInput<Name>, onProgress: OnProgress) => JobResult<Name>)(input, onProgress)
}
