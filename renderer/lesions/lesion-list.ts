/**
 * The lesions of one cell in the order in which they were begun. The user works on one of them, which is called the
 * active one.
 */
import { NOTHING_DRAWN, type Lesion, type Method } from './lesion.ts'

export const MAX_LESIONS_PER_CELL = 8

export type LesionList = {
  /** There is always at least one, even if nothing is drawn of it. */
  readonly lesions: readonly Lesion[]
  readonly activeId: string
  /** The number of the next lesion. No number is given a second time, or a new "Lesion 2" could meet a saved one. */
  readonly nextN: number
}

export const VOLUME_RESULT_COLORS = [
  'rgb(220, 38, 38)', 'rgb(37, 99, 235)', 'rgb(22, 163, 74)', 'rgb(217, 119, 6)',
  'rgb(147, 51, 234)', 'rgb(8, 145, 178)', 'rgb(219, 39, 119)', 'rgb(101, 163, 13)',
] as const

/** Answers the first of the colours that the fewest lesions have. */
export function freeColor(used: readonly string[]): string {
  const timesUsed = (color: string) => used.filter((each) => each === color).length
  return VOLUME_RESULT_COLORS.toSorted((a, b) => timesUsed(a) - timesUsed(b))[0]!
}

let lastNumber = 0

export const newLesionId = (viewportId: string): string => `${viewportId}:${Date.now().toString(36)}-${++lastNumber}`

/** Whoever begins to draw it gives it a colour of its own, for which the lesions of other cells and the saved ones count, too. */
const newLesion = (id: string, n: number, interpolates = true): Lesion => ({
  id, recordId: crypto.randomUUID(), n, color: VOLUME_RESULT_COLORS[0], method: null, kind: null, drawing: NOTHING_DRAWN, interpolates, wizard: null, saved: null,
})

export function initialLesionList(viewportId: string): LesionList {
  const lesion = newLesion(newLesionId(viewportId), 1)
  return { lesions: [lesion], activeId: lesion.id, nextN: 2 }
}

export const activeLesion = ({ lesions, activeId }: LesionList): Lesion => lesions.find(({ id }) => id === activeId) ?? lesions[0]!

export const canAddLesion = ({ lesions }: LesionList): boolean => lesions.length < MAX_LESIONS_PER_CELL

/** Adds an empty lesion, which becomes the active one. `isTaken` tells whether another lesion has the name with a number. */
export function addLesion<List extends LesionList>(list: List, id: string, isTaken: (n: number) => boolean = () => false): List {
  if (!canAddLesion(list)) return list
  const { lesions, nextN } = list
  let n = nextN
  while (isTaken(n)) n += 1
  const added = newLesion(id, n, activeLesion(list).interpolates)
  return { ...list, lesions: [...lesions, added], activeId: id, nextN: n + 1 }
}

/** Removes a lesion, unless it is the only one. If it was active, the one before it becomes active. */
export function removeLesion<List extends LesionList>(list: List, id: string): List {
  const at = list.lesions.findIndex((lesion) => lesion.id === id)
  if (at < 0 || list.lesions.length === 1) return list
  const lesions = list.lesions.toSpliced(at, 1)
  return { ...list, lesions, activeId: id === list.activeId ? lesions[Math.max(0, at - 1)]!.id : list.activeId }
}

/** Puts a lesion back that was removed from this place of the list, in the place of another one if that is given. It becomes the active one. */
export const putBackLesion = <List extends LesionList>(list: List, lesion: Lesion, at: number, insteadOf?: Lesion): List =>
  ({ ...list, lesions: list.lesions.filter((each) => each !== insteadOf).toSpliced(at, 0, lesion), activeId: lesion.id })

export function activateLesion<List extends LesionList>(list: List, id: string): List {
  const shown = changeLesion(list, id, (lesion) => (lesion.isHidden ? { ...lesion, isHidden: false } : lesion))
  return list.activeId !== id && list.lesions.some((lesion) => lesion.id === id) ? { ...shown, activeId: id } : shown
}

export function changeLesion<List extends LesionList>(list: List, id: string, change: (lesion: Lesion) => Lesion): List {
  const before = list.lesions.find((lesion) => lesion.id === id)
  const after = before && change(before)
  return after === before ? list : { ...list, lesions: list.lesions.map((lesion) => (lesion === before ? after! : lesion)) }
}

/**
 * Switches whether slices between outlines count, for all lesions that are being measured. A saved one beside them keeps the
 * volume with which it was saved.
 */
export const withInterpolation = <List extends LesionList>(list: List, interpolates: boolean): List => ({
  ...list,
  lesions: list.lesions.map((lesion) => (lesion.id === list.activeId || lesion.saved?.drawing !== lesion.drawing ? { ...lesion, interpolates } : lesion)),
})

/** With null, the user can choose a method anew. The list still names the method chosen before. */
export const chooseLesionMethod = (lesion: Lesion, method: Method | null): Lesion => ({ ...lesion, method, kind: method ?? lesion.kind })

type Named = Pick<Lesion, 'n' | 'saved'>

/** The name under which a lesion is shown. `nameOf` makes the default name with a number. */
export const lesionName = ({ n, saved }: Named, nameOf: (n: number) => string): string => saved?.record.name || nameOf(n)

/**
 * The name under which a lesion is saved. One given by the user stays; a default name that is taken gets a free number, which none of the
 * lesions `beside` it shows either.
 */
export function lesionSaveName({ n, saved }: Named, taken: readonly string[], nameOf: (n: number) => string, beside: readonly string[] = []): string {
  if (saved?.record.name) return saved.record.name
  if (!taken.includes(nameOf(n))) return nameOf(n)
  let free = taken.length + 1
  while (taken.includes(nameOf(free)) || beside.includes(nameOf(free))) free += 1
  return nameOf(free)
}
