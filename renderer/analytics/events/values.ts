/** What a property may hold. A test answers the value that may leave the machine, or nothing. */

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

/** Refused as a whole when one of its entries is. */
export const listOf =
  <T>(test: Test<T>): Test<readonly T[]> =>
  (value) =>
    Array.isArray(value) && value.every((entry) => test(entry) !== undefined) ? value : undefined
