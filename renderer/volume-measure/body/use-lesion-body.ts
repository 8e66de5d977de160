import { useMemo, useState } from 'react'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { Body, LesionSlice } from '../../../workers/lesions/body/body.ts'
import { runJob } from '../../../workers/lesions/run/run-job.ts'
import type { LesionDrawing } from '../../lesions/index.ts'
import { pause } from '../../ui/index.ts'
import type { Stack } from '../measured/stack.ts'
import { outlinedSlices } from '../measured/outlined-slices.ts'
import { reportFailure } from '../measured/report-failure.ts'
import { stackAxesOf, type StackAxes } from './stack-axes.ts'
import { useWork } from './use-work.ts'

/** The body is computed only after the user has stopped drawing for this long. */
const WAIT_MS = 200

export type PlacedBody = { readonly body: Body; readonly axes: StackAxes }

async function build({ slices }: { readonly slices: readonly LesionSlice[] }, signal: AbortSignal): Promise<Body | undefined> {
  await pause(WAIT_MS)
  return runJob('body', slices, { signal })
}

/**
 * The lesion as a solid body, and its place in the patient. `placed` is undefined while the body is computed, and
 * always if the images do not say where they lie.
 */
export function useLesionBody(drawing: LesionDrawing, stack: Stack, instances: readonly InstanceRecord[]) {
  const [attempt, setAttempt] = useState(0)
  const input = useMemo(
    () => (stack.spacingMm ? { slices: outlinedSlices(drawing, stack), attempt } : undefined),
    [drawing, stack, attempt],
  )
  const { result: body, hasFailed = false } = useWork(input, build, reportFailure)
  const placed = useMemo((): PlacedBody | undefined => {
    if (!body) return undefined
    const first = body.from[2]
    const axes = stackAxesOf(instances, stack.spacingMm, { first, last: first + Math.round(body.size[2] * body.step[2]) - 1 })
    return axes && { body, axes }
  }, [body, instances, stack])
  return { placed, hasFailed, retry: () => setAttempt(attempt + 1) }
}
