import { expect, test } from 'vitest'
import { nextStep, NO_HISTORY, withoutPlaces, withStep, withTurned, type Direction, type History, type Step } from './history.ts'

const draw = (id: string, place: string): Step => ({ places: [place], brought: [id], took: [] })
const names = ({ undo, redo }: History) => [undo, redo].map((steps) => steps.map(({ brought }) => brought[0]).join(''))

/** a and c are drawn on one image, b on that of another cell. */
const drawn = [draw('a', 'left'), draw('b', 'right'), draw('c', 'left')].reduce(withStep, NO_HISTORY)

function turnAll(history: History, directions: readonly Direction[], isLive: (step: Step) => boolean = () => true): History {
  return directions.reduce((before, direction) => {
    const step = nextStep(before, direction, isLive)
    return step ? withTurned(before, direction, step, step) : before
  }, history)
}

test.each<[string, readonly Direction[], string, string]>([
  ['the newest first, whichever cell it is in', ['undo', 'undo'], 'a', 'cb'],
  ['back again in the same order', ['undo', 'undo', 'redo'], 'ab', 'c'],
  ['all the way and no further', ['undo', 'undo', 'undo', 'undo', 'redo', 'redo', 'redo', 'redo'], 'abc', ''],
])('%s', (_, directions, undo, redo) => {
  expect(names(turnAll(drawn, directions))).toEqual([undo, redo])
})

test('what is on a hidden cell waits there', () => {
  const isLeft = ({ places }: Step) => places.includes('left')
  expect(names(turnAll(drawn, ['undo', 'undo', 'undo'], isLeft))).toEqual(['b', 'ca'])
})

test('a new step ends what could be redone', () => {
  expect(names(withStep(turnAll(drawn, ['undo', 'undo']), draw('d', 'right')))).toEqual(['ad', ''])
})

test('images that go take their steps along, and leave those of other cells in order', () => {
  const gone = withoutPlaces(turnAll(drawn, ['undo']), (place) => place === 'left')
  expect(names(gone)).toEqual(['b', ''])
})
