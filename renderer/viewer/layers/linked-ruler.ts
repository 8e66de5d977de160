/** Tells what lies beside what in linked cells, also in examinations that measure positions each in their own way. */
import { liesAlike } from '#shared/geometry/planes.ts'
import { along, dot, type Vector3 } from '#shared/geometry/vectors.ts'
import type { Beside, PlacedPlane } from '../state/place.ts'

/** Examinations are told by the space in which their positions are measured. */
type Exam = string | undefined

/** A level to which the user has brought several examinations: how high it lies in each of them, and the series with which he has found it. */
export type Match = ReadonlyMap<Exam, { readonly height: number; readonly by: string }>

/** A ruler that lies along the body, at right angles to images that lie alike. Each examination measures from a zero of its own. */
export type Ruler = {
  readonly direction: Vector3
  /** What the user has matched, the last first. */
  readonly matches: readonly Match[]
  /** What he had matched before, and has contradicted since. */
  readonly doubted?: readonly Match[]
  /** Where the ruler begins in each examination. */
  readonly zeros: ReadonlyMap<Exam, number>
  /** Where the cells stand that are linked. */
  readonly level: PlacedPlane
}

export const heightOf = ({ ipp }: PlacedPlane, direction: Vector3) => dot(ipp, direction)

export const rulerFor = (rulers: readonly Ruler[], { normal }: PlacedPlane): Ruler | undefined => rulers.find(({ direction }) => liesAlike(direction, normal))

/** Adds where the ruler begins in examinations that were matched with these, and only then in those that were matched with them. The last match tells. */
export function withMatched(zeros: Ruler['zeros'], matches: readonly Match[]): Ruler['zeros'] {
  const lastFirst = matches.flatMap((match) => {
    const [exam, level] = [...match].find(([each]) => zeros.has(each)) ?? []
    return level ? [...match].map(([other, { height }]) => [other, zeros.get(exam)! + height - level.height] as const) : []
  })
  const all = new Map([...lastFirst.toReversed(), ...zeros])
  return all.size === zeros.size ? zeros : withMatched(all, matches)
}

/** Whether the user has brought these examinations to one level. */
export function isMatched(matches: readonly Match[], exams: readonly Exam[]): boolean {
  const zeros = withMatched(new Map([[exams[0], 0]]), matches)
  return exams.every((exam) => zeros.has(exam))
}

/** The place beside the level that is nearest to this plane of another cell. Undefined if nobody knows what matches in its examination. */
export function placeBeside({ direction, zeros, level }: Ruler, plane: PlacedPlane): PlacedPlane | undefined {
  const { frameOfReference } = plane
  if (frameOfReference === level.frameOfReference) return level
  const [ours, theirs] = [zeros.get(level.frameOfReference), zeros.get(frameOfReference)]
  if (ours === undefined || theirs === undefined) return undefined
  const way = heightOf(level, direction) - ours - (heightOf(plane, direction) - theirs)
  return { frameOfReference, normal: level.normal, ipp: along(plane.ipp, [way, direction]) }
}

/** Where a cell goes with the one that was scrolled. Films keep step, also if they are seen from different sides. */
export function nextPlace(ruler: Ruler | undefined, own: Beside, moment: number | undefined): Beside | undefined {
  const beside = ruler && placeBeside(ruler, own)
  if (beside) return { ...beside, moment }
  return own.moment === undefined || moment === undefined ? undefined : { ...own, moment }
}

/** An examination of which nobody knows what matches goes on from where it stands, and takes along what was matched with it. */
export function laidBeside(ruler: Ruler, plane: PlacedPlane): Ruler {
  const { direction, matches, zeros, level } = ruler
  if (zeros.has(plane.frameOfReference) || !liesAlike(plane.normal, direction)) return ruler
  const zero = heightOf(plane, direction) - heightOf(level, direction) + (zeros.get(level.frameOfReference) ?? 0)
  return { ...ruler, zeros: withMatched(new Map([...zeros, [plane.frameOfReference, zero]]), matches) }
}

/** The rulers after the user has scrolled a linked cell. `others` are the planes beside it. */
export function scrolled(rulers: readonly Ruler[], from: PlacedPlane, to: PlacedPlane, others: readonly PlacedPlane[]): readonly Ruler[] {
  const before = rulerFor(rulers, to)
  const start = liesAlike(from.normal, to.normal) ? from : to
  const ruler = [start, ...others].reduce(laidBeside, before ?? { direction: to.normal, matches: [], zeros: new Map(), level: start })
  return [...rulers.filter((each) => each !== before), { ...ruler, level: to }]
}
