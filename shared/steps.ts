/**
 * Long work that pauses at each `yield`. A page does a few steps at a time and answers its user in between; where no
 * user waits, `finish` does all steps at once.
 */
export type Steps<Found> = Generator<void, Found, void>

/** How long work may hold the page in one stretch. It is well below what a user notices. */
export const STRETCH_MS = 8

/**
 * One step goes through about this many records. That takes far less time than a user notices, and is enough to make
 * pausing cheap.
 */
export const RECORDS_PER_STEP = 500

export function finish<Found>(steps: Steps<Found>): Found {
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
  }
}

/** Works as `some` of an array does. */
export function* someInSteps<Item>(items: readonly Item[], test: (item: Item) => boolean): Steps<boolean> {
  for (let start = 0; start < items.length; start += RECORDS_PER_STEP) {
    if (items.slice(start, start + RECORDS_PER_STEP).some(test)) return true
    yield
  }
  return false
}

/** Works as `toSorted` of an array does. */
export function* sortInSteps<Item>(items: readonly Item[], compare: (left: Item, right: Item) => number): Steps<Item[]> {
  if (items.length <= RECORDS_PER_STEP) return items.toSorted(compare)
  const middle = items.length >> 1
  const lower = yield* sortInSteps(items.slice(0, middle), compare)
  const upper = yield* sortInSteps(items.slice(middle), compare)
  yield
  const sorted: Item[] = []
  let taken = 0
  for (const item of lower) {
    while (taken < upper.length && compare(upper[taken]!, item) < 0) sorted.push(upper[taken++]!)
    sorted.push(item)
  }
  while (taken < upper.length) sorted.push(upper[taken++]!)
  return sorted
}
