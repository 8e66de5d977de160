/** Computes what the 3-D view shows. Workers do this anew whenever the lesion changes. */
import { useMemo, useState } from 'react'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { isCoarse, type LesionSlice } from '../../../workers/lesions/body/body.ts'
import type { Surface } from '../../../workers/lesions/body/surface.ts'
import { runJob } from '../../../workers/lesions/run/run-job.ts'
import { colourParts } from '../../ui/index.ts'
import { partsOfLesion } from '../body/lesion-parts.ts'
import { useWork } from '../body/use-work.ts'
import { outlinedSlices } from '../measured/outlined-slices.ts'
import type { Lesion } from '../../lesions/index.ts'
import { reportFailure } from '../measured/report-failure.ts'
import type { Stack } from '../measured/stack.ts'
import { partViewsOf } from './part-views.ts'
import { placedIn, type PlacedLesion } from './space.ts'

export type PreviewedLesion = Pick<Lesion, 'id' | 'color' | 'drawing'> & Partial<Pick<Lesion, 'interpolates'>>

type LesionShape = {
  readonly surface: Surface
  readonly color: Vector3
  /** True for other lesions of the cell, which are only shown beside the lesion. */
  readonly isOther: boolean
}

/** A closed line around a lesion or one of its holes. */
export type SeenRing = {
  readonly line: readonly Vector3[]
  readonly isFilledIn: boolean
  /** The colour of another lesion. Absent for the lesion itself. */
  readonly color?: string
}

type Shown = {
  readonly lesion: PreviewedLesion
  readonly others: readonly PreviewedLesion[]
  readonly stack: Stack
  readonly showsAll: boolean
  readonly isFlat: boolean
  readonly findsParts: boolean
  readonly onFailure: (error: unknown) => void
}

type Company = PlacedLesion & { readonly color: string }

type Body = Pick<Company, 'color' | 'spacing' | 'start'> & { readonly parts: readonly (readonly LesionSlice[])[]; readonly isOther: boolean }

const NOBODY: readonly PreviewedLesion[] = []

/** The red, green and blue parts of a colour, from 0 to 1. */
const sharesOf = (color: string) => colourParts(color).map((part) => part / 255) as unknown as Vector3

/** The surfaces are made one after the other, since each may need much memory. */
async function build(bodies: readonly Body[], signal: AbortSignal): Promise<readonly LesionShape[]> {
  const started = performance.now()
  const shapes: LesionShape[] = []
  for (const { color, parts, spacing, start, isOther } of bodies) {
    const surface = await runJob('surface', { parts, spacing }, { signal })
    for (let at = 2; at < surface.points.length; at += 3) surface.points[at]! += start
    shapes.push({ surface, color: sharesOf(color), isOther })
  }
  const slices = bodies.flatMap(({ parts }) => parts.flat())
  console.debug('[volumeMeasure] 3-D preview', {
    ms: Math.round(performance.now() - started),
    triangles: shapes.reduce((sum, { surface }) => sum + surface.triangles.length / 3, 0),
    slices: slices.length,
    isCoarse: isCoarse(slices),
  })
  return shapes
}

async function findRings(lesions: readonly (PlacedLesion & Partial<Company>)[], signal: AbortSignal): Promise<readonly SeenRing[]> {
  const found: SeenRing[] = []
  for (const { slices, spacing, start, color } of lesions) {
    for (const { slice, isFilledIn, line } of await runJob('rings', slices, { signal })) {
      const height = (slice + 0.5) * spacing.slice + start
      found.push({ line: line.map(([x, y]) => [x * spacing.column, y * spacing.row, height]), isFilledIn, color })
    }
  }
  return found
}

/** Answers the same array as before while it would have the same lesions. Callers may make a new array each time. */
function useSameList(lesions: readonly PreviewedLesion[]): readonly PreviewedLesion[] {
  const [before, setBefore] = useState(lesions)
  const isSame = lesions.length === before.length && lesions.every(({ drawing, color }, index) => drawing === before[index]!.drawing && color === before[index]!.color)
  if (isSame) return before
  setBefore(lesions)
  return lesions
}

export function useLesionShapes({ lesion: { drawing, color }, others, stack, showsAll, isFlat, findsParts, onFailure }: Shown) {
  const own = useMemo(() => placedIn(stack, outlinedSlices(drawing, stack)), [drawing, stack])

  const toDivide = useMemo(() => (findsParts && own ? { drawing, stack } : undefined), [findsParts, own, drawing, stack])
  const found = useWork(toDivide, (input, signal) => partsOfLesion(input.drawing, input.stack, { signal }), reportFailure)
  const views = useMemo(() => partViewsOf(found.result?.parts ?? [], color), [found.result, color])

  const companions = useSameList(showsAll ? others : NOBODY)
  const company = useMemo(() => companions.flatMap((other): Company | [] => {
    const placed = placedIn(stack, outlinedSlices(other.drawing, stack))
    return placed ? { ...placed, color: other.color } : []
  }), [companions, stack])
  /** All lesions that are shown. They may lie far apart. */
  const seen = useMemo(() => (own ? [own, ...company] : []), [own, company])

  const toBuild = useMemo((): readonly Body[] | undefined => {
    if (!own || isFlat || found.isWorking) return undefined
    const whole = { ...own, color, parts: [own.slices], isOther: false }
    if (showsAll) return [whole, ...company.map((other) => ({ ...other, parts: [other.slices], isOther: true }))]
    return views.length > 0 ? views.map((view) => ({ ...own, color: view.color, parts: view.parts.map((part) => part.slices), isOther: false })) : [whole]
  }, [own, isFlat, found.isWorking, showsAll, views, company, color])
  const shapes = useWork(toBuild, build, onFailure)
  const rings = useWork(isFlat && own ? seen : undefined, findRings, reportFailure)

  return {
    own,
    seen,
    found: found.result,
    views,
    /** True if the shapes are the parts of the lesion. Then each has the index of its view. */
    arePartsShown: views.length > 0 && !showsAll && !isFlat,
    shapes: shapes.result,
    rings: rings.result,
    haveRingsFailed: rings.hasFailed === true,
    isBuilding: isFlat ? rings.isWorking : found.isWorking || shapes.isWorking,
  }
}
