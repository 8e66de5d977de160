import { expect, it } from 'vitest'
import { withMatched, type Ruler } from './linked-ruler.ts'
import { layRulers, type Stand } from './match-by-eye.ts'

/** Where the user has left an examination, and with which scroll. */
type Left = readonly [exam: string, height: number, scroll: number, hasMoved?: boolean]

const stand = ([exam, height, scroll, hasMoved = false]: Left): Stand => ({
  plane: { ipp: [0, 0, height], normal: [0, 0, 1], frameOfReference: exam }, seriesUID: exam, modality: 'CT', scroll, hasMoved, holds: () => false,
})

/** What lies at 0 mm in `now` lies at 400 mm in `old` and at 900 mm in `older`. */
it.each<[name: string, links: Left[][], known: Record<string, number>]>([
  ['a date through the correction of another one that was matched wrong in its place',
    [[['now', 0, 2], ['old', 400, 3]], [['now', 10, 4], ['older', 930, 5]], [['now', 10, 4], ['older', 910, 6]]], { now: 0, old: 400, older: 900 }],
  ['no third date by a match in which one of two others was wrong', [[['now', 0, 2], ['old', 430, 3], ['older', 900, 4]], [['now', 0, 2], ['old', 400, 5]]], { now: 0, old: 400 }],
  ['it beside the other one, if all three were in view then', [[['now', 0, 2], ['old', 430, 3], ['older', 900, 4]], [['now', 0, 2], ['old', 400, 5], ['older', 900, 4]]], { now: 0, old: 400, older: 900 }],
  ['a date that comes back into view after the other one was scrolled on', [[['now', 0, 2], ['old', 400, 3]], [['now', 20, 4], ['old', 400, 3, true]]], { now: 0, old: 400 }],
  ['a date by the cell that still shows it at that level, when he has looked elsewhere in another one with the same images',
    [[['now', 0, 2], ['old', 400, 3]], [['now', 0, 2], ['old', 400, 3], ['old', 250, 4]]], { now: 0, old: 400 }],
  ['a date that was matched wrong by the others, which were brought to it',
    [[['now', 0, 2], ['old', 400, 3], ['older', 925, 4]], [['now', 50, 5], ['old', 450, 6], ['older', 950, 4]]], { now: 0, old: 400, older: 900 }],
  ['a date that was linked far away, after the others were brought to it at a level that had matched before',
    [[['now', 0, 2], ['old', 400, 3], ['older', 900, 4]], [['now', 0, 2], ['old', 400, 3], ['older', 720, 5]], [['now', 90, 6], ['old', 490, 7], ['older', 990, 5]]],
    { now: 0, old: 400, older: 900 }],
  ['a third date that stays behind while two others are matched again',
    [[['now', 0, 2], ['old', 400, 3], ['older', 900, 4]], [['now', 50, 5], ['old', 450, 6], ['older', 900, 4]]], { now: 0, old: 400, older: 900 }],
  ['a third date after two others were matched again while it was out of view, a breath apart',
    [[['now', 0, 2], ['old', 400, 3], ['older', 900, 4]], [['now', 50, 5], ['old', 460, 6]]], { now: 0, old: 410, older: 900 }],
  ['dates by how they were matched themselves, and not by way of a third one',
    [[['now', 0, 2], ['old', 400, 3]], [['old', 400, 3], ['older', 920, 4]], [['now', 0, 2], ['older', 900, 5]]], { now: 0, old: 400, older: 900 }],
  ['two dates as they were matched, after a third one was matched wrong with one of them and corrected beside the other',
    [[['now', 0, 2], ['old', 400, 3]], [['old', 400, 3], ['older', 925, 4]], [['now', 0, 2], ['older', 900, 5]]], { now: 0, old: 400, older: 900 }],
  ['a date that was matched wrong by its correction beside another one',
    [[['now', 0, 2], ['older', 900, 3]], [['now', 0, 2], ['old', 425, 4]], [['older', 900, 3], ['old', 400, 5]]], { now: 0, old: 400, older: 900 }],
])('knows %s', (_, links, known) => {
  let rulers: readonly Ruler[] = []
  let since = 0
  for (const cells of links) {
    rulers = layRulers(cells.map(stand), rulers, { scroll: since, isByHand: true })
    since = Math.max(...cells.map(([, , scroll]) => scroll))
  }
  expect(Object.fromEntries(withMatched(new Map([['now', 0]]), rulers[0]!.matches))).toEqual(known)
})
