import { expect, test } from 'vitest'
import { nextStep, NO_HISTORY, withStep, withReversed, type Direction, type History, type Step } from './history.ts'

const draw = (id: string, image: string): Step => ({ images: [image], brought: [id], took: [] })
const names = ({ undo, redo }: History) => [undo, redo].map((steps) => steps.map(({ brought }) => brought[0]).join(''))

/** The drawings "a" and "c" are on the image of one cell, "b" is on that of another. */
const drawn = [draw('a', 'left'), draw('b', 'right'), draw('c', 'left')].reduce(withStep, NO_HISTORY)

function reverseAll(history: History, directions: readonly Direction[], isLive: (step: Step) => boolean = () => true): History {
  return directions.reduce((before, direction) => {
    const step = nextStep(before, direction, isLive)
    return step ? withReversed(before, direction, step, step) : before
  }, history)
}

test.each<[string, readonly Direction[], string, string]>([
  ['the newest first, whichever cell it is in', ['undo', 'undo'], 'a', 'cb'],
  ['back again in the same order', ['undo', 'undo', 'redo'], 'ab', 'c'],
  ['all the way and no further', ['undo', 'undo', 'undo', 'undo', 'redo', 'redo', 'redo', 'redo'], 'abc', ''],
])('%s', (_, directions, undo, redo) => {
  expect(names(reverseAll(drawn, directions))).toEqual([undo, redo])
})

test('what is on a hidden cell waits there', () => {
  const isLeft = ({ images }: Step) => images.includes('left')
  expect(names(reverseAll(drawn, ['undo', 'undo', 'undo'], isLeft))).toEqual(['b', 'ca'])
})

test('a new step ends what could be redone', () => {
  expect(names(withStep(reverseAll(drawn, ['undo', 'undo']), draw('d', 'right')))).toEqual(['ad', ''])
})

test('a change to a drawing ends only what could be redone of that drawing', () => {
  const change = (id: string): Step => ({ images: ['left'], brought: [id], took: [{ annotationUID: id } as Step['took'][number]] })
  const undone = reverseAll([draw('a', 'left'), change('a'), draw('b', 'left')].reduce(withStep, NO_HISTORY), ['undo', 'undo'])
  expect(names(withStep(undone, change('a')))).toEqual(['aa', 'b'])
})
