/** Tests for the properties of events. A test answers the value that may leave the machine, or undefined. */

export type Test<T> = (value: unknown) => T | undefined

export const oneOf =
  <const T extends string | number>(...values: readonly T[]): Test<T> =>
  (value) =>
    values.find((each) => each === value)

export const flag: Test<boolean> = (value) => (typeof value === 'boolean' ? value : undefined)

export const wholeNumber: Test<number> = (value) => (typeof value === 'number' && Number.isSafeInteger(value) && value >= 0 ? value : undefined)

export const matching =
  (pattern: RegExp): Test<string> =>
  (value) =>
    typeof value === 'string' && pattern.test(value) ? value : undefined

/** One entry that fails the test makes the whole list fail. */
export const listOf =
  <T>(test: Test<T>): Test<readonly T[]> =>
  (value) =>
    Array.isArray(value) && value.every((entry) => test(entry) !== undefined) ? value : undefined
