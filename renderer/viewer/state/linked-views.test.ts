import { expect, it } from 'vitest'
import { followedBy, NOTHING_LINKED, withLink, type LinkedViews, type LinkName } from './linked-views.ts'

/** Answers what is on after these switches: "+cursor" switches the cursor on, "-cursor" off. */
const after = (...presses: readonly string[]) => {
  const views = presses.reduce<LinkedViews>((now, press) => withLink(now, press.slice(1) as LinkName, press[0] === '+'), NOTHING_LINKED)
  return (['linkedScroll', 'referenceLines', 'cursor'] as const).filter((name) => views[name]).join()
}

it.each([
  ['+cursor', 'linkedScroll,cursor'],
  ['+cursor -cursor', ''],
  ['+linkedScroll +cursor -cursor', 'linkedScroll'],
  ['+referenceLines +cursor', 'linkedScroll,cursor'],
  ['+referenceLines +cursor -cursor', 'referenceLines'],
  ['+linkedScroll +cursor -linkedScroll -cursor', ''],
  ['+cursor +referenceLines', 'linkedScroll,referenceLines'],
  ['+cursor +referenceLines -referenceLines', 'linkedScroll'],
])('%s leaves "%s"', (presses, expected) => {
  expect(after(...presses.split(' '))).toBe(expected)
})

it.each([
  ['', true, undefined],
  ['linkedScroll', false, 'slice'],
  ['linkedScroll referenceLines', true, undefined],
  ['linkedScroll cursor', false, 'slice'],
  ['cursor', true, 'point'],
  ['cursor', false, undefined],
])('with "%s" on, the others follow an active cell (%s) by its %s', (names, isActive, expected) => {
  const on = Object.fromEntries(names.split(' ').map((name) => [name, true]))
  expect(followedBy({ ...NOTHING_LINKED, point: { position: [0, 0, 0] }, ...on }, isActive)).toBe(expected)
})
