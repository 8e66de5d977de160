/** Computes what the 3-D view shows. Workers do this anew whenever the lesion changes. */
import { useMemo, useState } from 'react'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { LesionSlice } from '../../../workers/lesions/body/body.ts'
import type { Spacing } from '../../../workers/lesions/body/diameters.ts'
import type { Surface } from '../../../workers/lesions/body/surface.ts'
import { runJob } from '../../../workers/lesions/run/run-job.ts'
import { colourParts } from '../../ui/index.ts'
import { partsOfLesion } from '../body/lesion-parts.ts'
import { useWork } from '../body/use-work.ts'
import { outlinedSlices, spacingOf } from '../measured/outlined-slices.ts'
import type { Lesion } from '../../lesions/index.ts'
import { reportFailure } from '../measured/report-failure.ts'
import type { Stack } from '../measured/stack.ts'
import { partViewsOf } from './part-views.ts'

export type PreviewedLesion = Pick<Lesion, 'id' | 'color' | 'drawing'> & Partial<Pick<Lesion, 'interpolates'>>

type LesionShape = {
  readonly surface: Surface
  readonly color: Vector3
  /** True for other lesions of the cell, which are only shown beside the lesion. */
  readonly isOther: boolean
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

type ToBuild = {
  readonly bodies: readonly { readonly color: string; readonly parts: readonly (readonly LesionSlice[])[]; readonly isOther: boolean }[]
  readonly spacing: Spacing
}

const NOBODY: readonly PreviewedLesion[] = []

/** The red, green and blue parts of a colour, from 0 to 1. */
const sharesOf = (color: string) => colourParts(color).map((part) => part / 255) as unknown as Vector3

/** The surfaces are made one after the other, since each may need much memory. */
async function build({ bodies, spacing }: ToBuild, signal: AbortSignal): Promise<readonly LesionShape[]> {
  const shapes: LesionShape[] = []
  for (const { color, parts, isOther } of bodies) {
    shapes.push({ surface: await runJob('surface', { parts, spacing }, { signal }), color: sharesOf(color), isOther })
  }
  return shapes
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
  const slices = useMemo(() => outlinedSlices(drawing, stack), [drawing, stack])
  const spacing = useMemo(() => spacingOf(stack, slices), [stack, slices])
  const isEmpty = slices.length === 0 || !spacing

  const toDivide = useMemo(() => (findsParts && !isEmpty ? { drawing, stack } : undefined), [findsParts, isEmpty, drawing, stack])
  const found = useWork(toDivide, (input, signal) => partsOfLesion(input.drawing, input.stack, { signal }), reportFailure)
  const views = useMemo(() => partViewsOf(found.result?.parts ?? [], color), [found.result, color])

  const companions = useSameList(showsAll ? others : NOBODY)
  const company = useMemo(
    () => companions.map((other) => ({ color: other.color, parts: [outlinedSlices(other.drawing, stack)], isOther: true })).filter(({ parts: [first] }) => first!.length > 0),
    [companions, stack],
  )
  const toBuild = useMemo((): ToBuild | undefined => {
    if (isEmpty || isFlat || found.isWorking) return undefined
    const whole = [{ color, parts: [slices], isOther: false }]
    const parts = views.map((view) => ({ color: view.color, parts: view.parts.map((part) => part.slices), isOther: false }))
    const bodies = showsAll ? [...whole, ...company] : views.length > 0 ? parts : whole
    return { bodies, spacing }
  }, [isEmpty, isFlat, found.isWorking, showsAll, views, company, slices, color, spacing])
  const shapes = useWork(toBuild, build, onFailure)
  const rings = useWork(isFlat && !isEmpty ? slices : undefined, (input, signal) => runJob('rings', input, { signal }), reportFailure)

  return {
    slices,
    /** The slices of all lesions that are shown. They may lie far apart. */
    seen: useMemo(() => [...slices, ...company.flatMap(({ parts: [first] }) => first!)], [slices, company]),
    spacing: isEmpty ? undefined : spacing,
    found: found.result,
    views,
    /** True if the shapes are the parts of the lesion. Then each has the index of its view. */
    arePartsShown: views.length > 0 && !showsAll && !isFlat,
    shapes: shapes.result,
    rings: rings.result,
    isBuilding: isFlat ? rings.isWorking : found.isWorking || shapes.isWorking,
  }
}
