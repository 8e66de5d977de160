/** Tells what lies beside what in linked cells, also in examinations that measure positions each in their own way. */
import { liesAlike } from '#shared/geometry/planes.ts'
import { along, dot, type Vector3 } from '#shared/geometry/vectors.ts'
import type { Beside, PlacedPlane } from '../state/place.ts'

/** A ruler that lies along the body, at right angles to images that lie alike. Each examination measures from a zero of its own. */
export type Ruler = {
  readonly direction: Vector3
  /** Where the ruler begins in each examination. These are told by the space in which their positions are measured. */
  readonly zeros: ReadonlyMap<string | undefined, Zero>
  /** Where the cells stand that are linked. */
  readonly level: PlacedPlane
}

type Zero = {
  readonly height: number
  /** The series with which the user has brought the examination to the level of others. Absent if it just stood beside them. */
  readonly by?: string
}

export const heightOf = ({ ipp }: PlacedPlane, direction: Vector3) => dot(ipp, direction)

export const rulerFor = (rulers: readonly Ruler[], { normal }: PlacedPlane): Ruler | undefined => rulers.find(({ direction }) => liesAlike(direction, normal))

/** Whether the user has brought these examinations to one level. */
export const isMatched = ({ zeros }: Ruler, spaces: readonly (string | undefined)[]): boolean => spaces.every((space) => zeros.get(space)?.by)

/** The place beside the level that is nearest to this plane of another cell. Undefined if nobody knows what matches in its examination. */
export function placeBeside({ direction, zeros, level }: Ruler, plane: PlacedPlane): PlacedPlane | undefined {
  const { frameOfReference } = plane
  if (frameOfReference === level.frameOfReference) return level
  const [ours, theirs] = [zeros.get(level.frameOfReference), zeros.get(frameOfReference)]
  if (!ours || !theirs) return undefined
  const way = heightOf(level, direction) - ours.height - (heightOf(plane, direction) - theirs.height)
  return { frameOfReference, normal: level.normal, ipp: along(plane.ipp, [way, direction]) }
}

/** Where a cell goes with the one that was scrolled. Films keep step, also if they are seen from different sides. */
export function nextPlace(ruler: Ruler | undefined, own: Beside, moment: number | undefined): Beside | undefined {
  const beside = ruler && placeBeside(ruler, own)
  if (beside) return { ...beside, moment }
  return own.moment === undefined || moment === undefined ? undefined : { ...own, moment }
}

/** An examination of which nobody knows what matches goes on from where it stands. */
export function laidBeside(ruler: Ruler, plane: PlacedPlane): Ruler {
  const { direction, zeros, level } = ruler
  if (zeros.has(plane.frameOfReference) || !liesAlike(plane.normal, direction)) return ruler
  const height = heightOf(plane, direction) - heightOf(level, direction) + (zeros.get(level.frameOfReference)?.height ?? 0)
  return { ...ruler, zeros: new Map([...zeros, [plane.frameOfReference, { height }]]) }
}

/** The rulers after the user has scrolled a linked cell. `others` are the planes beside it. */
export function scrolled(rulers: readonly Ruler[], from: PlacedPlane, to: PlacedPlane, others: readonly PlacedPlane[]): readonly Ruler[] {
  const before = rulerFor(rulers, to)
  const start = liesAlike(from.normal, to.normal) ? from : to
  const ruler = [start, ...others].reduce(laidBeside, before ?? { direction: to.normal, zeros: new Map(), level: start })
  return [...rulers.filter((each) => each !== before), { ...ruler, level: to }]
}
