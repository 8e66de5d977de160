import { expect, it } from 'vitest'
import { liesAlike } from '#shared/geometry/planes.ts'
import { getInstancePlane } from '#shared/geometry/slices/slice-plane.ts'
import { along, cross, turned, type Vector3 } from '#shared/geometry/vectors.ts'
import { holdsPlace, imageBeside, momentOf } from '../loading/frame-planes.ts'
import type { StackFrame } from '../loading/stack-frames.ts'
import type { PlacedPlane } from '../state/place.ts'
import { nextPlace, rulerFor, scrolled, type Ruler } from './linked-ruler.ts'
import { ALONE, layRulers, type Stand } from './match-by-eye.ts'

const X: Vector3 = [1, 0, 0]
const Y: Vector3 = [0, 1, 0]
const SIZE = 200

type Slices = {
  readonly count: number
  readonly gap?: number
  /** Where the middle of the first image lies. */
  readonly first?: Vector3
  readonly right?: Vector3
  readonly below?: Vector3
  readonly space?: string
  readonly modality?: string
}

/** Images of 200 mm, which lie behind each other along their normal. */
function slices({ count, gap = 5, first = [0, 0, 0], right = X, below = Y, space = 'a', modality = 'CT' }: Slices): StackFrame[] {
  return Array.from({ length: count }, (_, at) => ({
    imageId: `${at + 1}`,
    instance: {
      filePath: '', hasPixelData: true, frameOfReferenceUID: space, sliceThickness: gap, modality,
      imageOrientationPatient: [...right, ...below] as never,
      imagePositionPatient: along(first, [at * gap, cross(right, below)], [-SIZE / 2, right], [-SIZE / 2, below]),
    },
  }))
}
const film = (count: number, more: Partial<Slices> = {}) => slices({ count, gap: 0, ...more })
/** Axial images that are tilted towards the back by this angle. */
const tilted = (degrees: number, more: Slices) => slices({ below: turned(Y, X, (degrees * Math.PI) / 180), ...more })
const sagittal = { right: Y, below: [0, 0, -1] as const }
/** Pictures from all around the patient. */
const around = (count: number, more: Partial<Slices> = {}) => Array.from({ length: count }, (_, at): StackFrame =>
  ({ ...slices({ count: 1, ...sagittal, right: turned(X, [0, 0, 1], (2 * Math.PI * at) / count), ...more })[0]!, imageId: `${at + 1}` }))

function planeOf(frames: readonly StackFrame[], slice: number): PlacedPlane | undefined {
  const { instance } = frames[slice - 1]!
  const plane = getInstancePlane(instance)
  const [right, below] = [instance.imageOrientationPatient?.slice(0, 3), instance.imageOrientationPatient?.slice(3)] as unknown as Vector3[]
  return plane && { ...plane, ipp: along(plane.ipp, [SIZE / 2, right!], [SIZE / 2, below!]), frameOfReference: instance.frameOfReferenceUID! }
}

/** The user scrolls a cell to a slice, maybe while it is in view alone. */
type Step = readonly [cell: number, slice: number, isAlone?: 'alone']

/** Cells with these series begin at these slices. Some are scrolled alone, and then linked ones. Answers what all show after each step. */
function scrollCells(series: readonly (readonly StackFrame[])[], start: readonly number[], steps: readonly (Step | 'link' | 'unlink' | 'layout')[]): number[][] {
  let isLinked = false
  let rulers: readonly Ruler[] = []
  let since = 0
  let isByHand = true
  const shown = [...start]
  const scrolls = series.map(() => 0)
  return steps.flatMap((step, at) => {
    const now = ALONE + 1 + at
    const planes = series.map((frames, cell) => planeOf(frames, shown[cell]!))
    if (typeof step === 'string') {
      isLinked = step === 'link'
      const cells = series.map((frames, cell): Stand => ({
        plane: planes[cell]!, seriesUID: `${cell}`, modality: frames[0]!.instance.modality, scroll: scrolls[cell]!,
        holds: (place) => holdsPlace(frames, `${shown[cell]}`, place),
      }))
      if (isLinked) rulers = layRulers(cells, rulers, { scroll: since, isByHand })
      else [since, isByHand] = [now, step === 'unlink']
      return []
    }
    const [cell, slice, isAlone] = step
    const [from, to] = [planes[cell]!, planeOf(series[cell]!, slice)!]
    shown[cell] = slice
    scrolls[cell] = isAlone ? ALONE : now
    if (!isLinked) return [[...shown]]
    rulers = scrolled(rulers, from, to, planes.filter((plane) => plane !== undefined))
    const moment = momentOf(series[cell]!, `${slice}`)
    for (const [peer, frames] of series.entries()) {
      const own = planes[peer]!
      const ownMoment = momentOf(frames, `${shown[peer]}`)
      const ruler = liesAlike(own.normal, to.normal) ? rulerFor(rulers, to) : undefined
      const place = peer === cell ? undefined : nextPlace(ruler, { ...own, ...(ownMoment !== undefined && { moment: ownMoment }) }, moment)
      const next = place && imageBeside(frames, place, new Set(), `${shown[peer]}`)
      if (!next) continue
      shown[peer] = Number(next)
      scrolls[peer] = now
    }
    return [[...shown]]
  })
}

const stack = slices({ count: 21 })
const beforeYears = slices({ count: 21, space: 'b', first: [7, 30, 400] })

it.each<[name: string, leading: StackFrame[], peer: StackFrame[], start: number, path: number[], shown: number[]]>([
  ['thick slices at the same place', slices({ count: 101, gap: 1 }), stack, 9, [1, 2, 4, 51, 101, 1], [1, 2, 11, 21, 1]],
  // Their corners lie 17 mm apart.
  ['what is tilted by 10 degrees, by the middle', stack, tilted(10, { count: 21 }), 1, [1, 5, 11], [5, 11]],
  ['what is tilted by 30 degrees', tilted(30, { count: 21 }), stack, 1, [1, 11], [10]],
  ['nothing that is turned by 40 degrees', stack, tilted(40, { count: 21 }), 7, [1, 11, 21], [7, 7]],
  ['nothing that crosses', stack, slices({ count: 21, ...sagittal }), 7, [1, 11, 21], [7, 7]],
  ['a level that was matched by hand', stack, beforeYears, 5, [10, 11, 13, 9], [6, 8, 4]],
  ['it through the end and back', stack, beforeYears, 15, [10, 20, 21, 12, 10], [21, 21, 17, 15]],
  ['it from thin slices, which lead further only now and then', slices({ count: 101, gap: 1 }), beforeYears, 5, [50, 51, 52, 53, 54, 55, 50], [5, 5, 6, 6, 6, 5]],
  ['towards the head, where another device counts from there', stack, slices({ count: 21, space: 'b', right: [-1, 0, 0] }), 15, [10, 12], [13]],
  ['by mm', stack, slices({ count: 50, gap: 2.5, space: 'b' }), 15, [10, 12], [19]],
  ['not across another date from the side', stack, slices({ count: 21, space: 'b', ...sagittal }), 7, [1, 11], [7]],
  ['a film at the same place, which keeps its moment', stack, film(25), 9, [1, 2, 11], [9, 9]],
  ['a film at the same moment', film(25), film(25, { first: [0, 0, 8] }), 1, [1, 9, 25, 1], [9, 25, 1]],
  ['a film from the side at the same moment', film(25), film(25, sagittal), 1, [1, 9, 25, 1], [9, 25, 1]],
  ['a film of another date at the same moment', film(25), film(25, { space: 'b' }), 1, [1, 9], [9]],
  ['a film of more images at the same share of the beat', film(20), film(30), 1, [1, 11], [16]],
  ['pictures from all around the patient from the same side', around(20), around(30, { space: 'b' }), 1, [1, 6, 11, 20], [9, 16, 30]],
  ['a still stack to the place of a film', film(25, { first: [0, 0, 20] }), stack, 1, [1, 2, 3], [5, 5]],
  ['a film past a slice that was taken twice', [...stack.slice(0, 3), stack[2]!, ...stack.slice(3)], film(25), 9, [2, 3, 4, 5], [9, 9, 9]],
])('leads %s', (_, leading, peer, start, path, shown) => {
  const steps = path.slice(1).map((slice) => [0, slice] as const)
  expect(scrollCells([leading, peer], [path[0]!, start], ['link', ...steps]).map(([, slice]) => slice)).toEqual(shown)
})

/** What lies at 0 mm on the first day lies at 400 mm on the second. */
const OTHER_DAY = { space: 'b', first: [7, 30, 400] } as const
const ct = slices({ count: 101, gap: 1 })
const pet = slices({ count: 15, gap: 4, first: [0, 0, 20], modality: 'PT' })
const ctBefore = slices({ count: 41, gap: 2.5, ...OTHER_DAY })
const petBefore = slices({ count: 15, gap: 5, ...OTHER_DAY, first: [7, 30, 410], modality: 'PT' })

it.each<[name: string, series: StackFrame[][], steps: (Step | 'link' | 'unlink' | 'layout')[], shown: number[]]>([
  ['CT and PET of two days by the CTs, which were matched by hand', [ct, pet, ctBefore, petBefore], [[0, 51], [2, 21], 'link', [0, 52]], [52, 9, 21, 9]],
  ['them from the PET that nobody has scrolled yet', [ct, pet, ctBefore, petBefore], [[0, 51], [2, 21], 'link', [1, 2]], [25, 2, 11, 4]],
  ['them by the series that was moved last on each day', [ct, pet, ctBefore, petBefore], [[1, 5], [3, 9], [2, 21], [0, 51], 'link', [3, 10]], [56, 10, 23, 10]],
  ['them by the CTs, also if the PETs were brought up to them later', [ct, pet, ctBefore, petBefore], [[0, 51], [2, 21], [1, 5], [3, 9], 'link', [0, 52]], [52, 9, 21, 9]],
  ['them by the CTs from such a PET', [ct, pet, ctBefore, petBefore], [[0, 51], [2, 21], [1, 5], [3, 9], 'link', [1, 6]], [41, 6, 17, 7]],
  ['them by the CTs after one of the PETs was looked through before they were linked', [ct, pet, ctBefore], [[0, 21], [2, 9], [1, 15], 'link', [0, 26]], [26, 2, 11]],
  ['them by the PETs that were matched after the CTs had only been looked through', [ct, pet, ctBefore, petBefore], [[0, 51], [2, 1], [1, 5], [3, 9], 'link', [1, 6]], [41, 6, 23, 10]],
  ['them by the PET that was matched with a CT, not by the CT beside it that nobody has scrolled', [ct, pet, ctBefore], [[2, 21], [1, 8], 'link', [0, 11]], [11, 1, 6]],
  ['it by CT after the PET was looked through nearby', [ct, pet, ctBefore], [[0, 51], [2, 21], 'link', [0, 61], 'unlink', [1, 6], 'link', [0, 66]], [66, 12, 27]],
  ['two series of one day and one of another', [ct, stack, ctBefore], [[1, 3], [0, 51], [2, 21], 'link', [1, 4]], [16, 4, 7]],
  ['thin slices back that a thick one was brought up to', [ct, stack, beforeYears], [[2, 11], [0, 43], [1, 9], 'link', [2, 12], [2, 20], [2, 11]], [43, 9, 11]],
  ['another day past the end of one series, also if the link is renewed there', [ct, pet, ctBefore], [[0, 51], [2, 21], 'link', [0, 101], 'unlink', 'link', [1, 14]], [73, 14, 30]],
  ['cells by a match that was corrected', [ct, pet, ctBefore], [[0, 51], [2, 19], 'link', [0, 61], 'unlink', [2, 25], 'link', [1, 9]], [53, 9, 22]],
  ['them also from the series beside the one with which that was done', [ct, stack, ctBefore], [[0, 51], [2, 21], 'link', [0, 61], 'unlink', [1, 15], 'link', [0, 62]], [62, 13, 21]],
  ['cells by the first match, however far it lies from where they stood when they were linked',
    [ct, pet, ctBefore, petBefore], ['link', [0, 11], [2, 9], 'unlink', [2, 41], 'link', [0, 15]], [15, 1, 39, 15]],
  ['cells by the old match after a change of layout, when the user has scrolled one a little before he links them again',
    [ct, ctBefore], [[0, 51], [1, 21], 'link', [0, 61], 'layout', [0, 66], 'link', [0, 71]], [71, 29]],
  ['them also when he has looked at one alone and scrolled the other one', [ct, ctBefore], [[0, 51], [1, 21], 'link', [0, 61], 'layout', [0, 71, 'alone'], [1, 22], 'link', [0, 66]], [66, 27]],
  ['cells by a new match after a change of layout, when he has scrolled both', [ct, ctBefore], [[0, 51], [1, 21], 'link', [0, 61], 'layout', [0, 66], [1, 28], 'link', [0, 71]], [71, 30]],
  ['cells by a new match, however far from a wrong first one', [ct, ctBefore], [[0, 31], [1, 33], 'link', [0, 32], 'unlink', [1, 13], 'link', [0, 42]], [42, 17]],
  ['all cells by one series of each day that was matched anew', [ct, pet, ctBefore, petBefore],
    [[0, 31], [2, 33], 'link', [0, 32], 'unlink', [0, 51], [2, 21], 'link', [0, 61]], [61, 11, 25, 11]],
  ['cells by the old match after another series was looked through alone', [ct, stack, ctBefore], [[0, 51], [2, 21], 'link', [0, 61], 'unlink', [1, 2], 'link', [0, 66]], [66, 14, 27]],
  ['all cells by one CT that was brought to another level, however far from a wrong match',
    [ct, pet, ctBefore, petBefore], [[0, 31], [2, 33], 'link', [0, 32], 'unlink', [2, 13], 'link', [0, 42]], [42, 6, 17, 7]],
  ['them by that CT also after one of the PETs was looked through',
    [ct, pet, ctBefore, petBefore], [[0, 31], [2, 33], 'link', [0, 32], 'unlink', [2, 13], [1, 15], 'link', [0, 42]], [42, 6, 17, 7]],
  ['them by that CT where the PETs, too, had only been looked through',
    [ct, pet, ctBefore, petBefore], [[0, 31], [1, 2], [2, 41], [3, 14], 'link', [0, 32], 'unlink', [2, 13], 'link', [0, 42]], [42, 6, 17, 7]],
  ['them by the CTs after a PET was looked through far away',
    [ct, pet, ctBefore, petBefore], [[1, 1], [3, 1], [0, 51], [2, 21], 'link', [0, 61], 'unlink', [1, 1], 'link', [0, 66]], [66, 12, 27, 12]],
  ['them by the PETs that were matched, after one of these was looked through far away',
    [ct, pet, ctBefore, petBefore], [[1, 5], [3, 9], 'link', [0, 61], 'unlink', [1, 1], 'link', [0, 66]], [66, 12, 33, 15]],
  ['a CT and a PET of two days by what was matched, after the PET beside the CT of a third one was looked through far away',
    [ct, pet, slices({ count: 41, gap: 2.5, space: 'c' }), petBefore], [[0, 51], [1, 9], [2, 21], [3, 9], 'link', [0, 61], 'unlink', [1, 1], 'link', [0, 66]], [66, 12, 27, 12]],
  ['two CTs of each day by the one that was brought to another level after all had only been looked through',
    [ct, stack, ctBefore, beforeYears], [[1, 3], [0, 31], [3, 9], [2, 33], 'link', [0, 32], 'unlink', [2, 13], 'link', [0, 42]], [42, 9, 17, 9]],
  ['cells by the old match after one of them was looked at alone', [ct, ctBefore], [[0, 51], [1, 21], 'link', [0, 61], 'unlink', [1, 2, 'alone'], 'link', [0, 66]], [66, 27]],
  ['them also after both were, and one was moved beside the other',
    [ct, ctBefore], [[0, 51], [1, 21], 'link', [0, 61], 'unlink', [0, 2, 'alone'], [1, 40, 'alone'], [0, 4], 'link', [0, 66]], [66, 27]],
  ['them by a match that was corrected after one of them was looked at alone',
    [ct, ctBefore], [[0, 51], [1, 13], 'link', [0, 61], 'unlink', [1, 31, 'alone'], [0, 76], 'link', [0, 78]], [78, 32]],
  ['them by one that was corrected in the other one',
    [ct, ctBefore], [[0, 51], [1, 13], 'link', [0, 61], 'unlink', [0, 62, 'alone'], [1, 25], 'link', [0, 63]], [63, 25]],
  ['four of them by the PET that was corrected beside the other one, though the CTs stand as before',
    [ct, pet, ctBefore, petBefore], [[0, 51], [2, 21], 'link', [0, 61], 'unlink', [1, 9], 'link', [3, 10]], [48, 8, 23, 10]],
  ['cells by what was found in each of them alone before anybody had matched them',
    [ct, ctBefore], ['link', [0, 32], 'unlink', [0, 51, 'alone'], [1, 21, 'alone'], 'link', [0, 61]], [61, 25]],
  ['cells by the match, not by another series of that day that was only seen alone',
    [ct, pet, ctBefore], [[0, 51], [2, 21], 'link', [0, 61], 'unlink', [1, 1, 'alone'], 'link', [0, 66]], [66, 12, 27]],
  ['a new date by the one that was brought to it, and the third one by its old match',
    [ct, ctBefore, slices({ count: 41, gap: 2.5, space: 'c' })], [[0, 51], [1, 21], 'link', [0, 61], 'unlink', [0, 71], 'link', [0, 81]], [81, 33, 9]],
  ['three dates by the one to which both others were brought',
    [ct, ctBefore, slices({ count: 41, gap: 2.5, space: 'c' })], [[0, 51], 'link', 'unlink', [1, 21], [2, 11], 'link', [0, 61], 'layout', [0, 66], 'link', [0, 71]], [71, 29, 19]],
  ['another day past a series whose end was mistaken for the level', [ct, slices({ count: 15, gap: 4, first: [0, 0, 20] }), ctBefore], [[0, 101], [1, 15], [2, 31], 'link', [1, 14]], [73, 14, 29]],
  ['no stack by a scroll through what crosses it', [ct, slices({ count: 21, ...sagittal }), ctBefore], [[0, 51], [2, 21], [1, 9], 'link', [1, 10], [0, 56]], [56, 10, 23]],
])('leads %s', (_, series, steps, shown) => {
  expect(scrollCells(series, series.map(() => 1), steps).at(-1)).toEqual(shown)
})
