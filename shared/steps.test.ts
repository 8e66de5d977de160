import { expect, test } from 'vitest'
import { finish, RECORDS_PER_STEP, sortInSteps } from './steps.ts'

test('sorts a long list as the built-in sort does, with equals in their order', () => {
  // The keys are in a fixed disorder, and each of them comes seven times.
  const items = Array.from({ length: RECORDS_PER_STEP * 7 }, (_, index) => ({ index, key: (index * 7919) % RECORDS_PER_STEP }))
  const byKey = (left: { key: number }, right: { key: number }) => left.key - right.key
  expect(finish(sortInSteps(items, byKey))).toEqual(items.toSorted(byKey))
})
