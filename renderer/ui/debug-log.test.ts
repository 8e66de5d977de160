import { expect, it } from 'vitest'
import { readCategories, textOf } from './debug-log.ts'

it.each([
  ['*', 8], ['all', 8], ['', 0], ['none', 0], [null, 0], ['ALL', 0], [' cd-load , mip-jump,nonsense', 2],
])('"%s" switches %i categories on', (text, count) => {
  expect(readCategories(text).size).toBe(count)
})

it('writes records as JSON, and one that holds itself by its name', () => {
  const circle: { self?: unknown } = {}
  circle.self = circle
  expect([textOf({ a: 1 }), textOf(circle), textOf(undefined), textOf(2)]).toEqual(['{"a":1}', '[object Object]', undefined, 2])
})
