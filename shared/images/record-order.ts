/** Compares numbers and texts of records for sorting, missing ones included. */

// Names that differ only in case are equal; image 2 comes before image 10.
const collator = new Intl.Collator(undefined, { sensitivity: 'accent', numeric: true })

export function compareTexts(left: string | undefined, right: string | undefined): number {
  return left === right ? 0 : collator.compare(left ?? '', right ?? '')
}

/** Sorts in ascending order, with missing numbers last. */
export function compareNumbers(left: number | undefined, right: number | undefined): number {
  if (left === right) return 0
  if (left === undefined) return 1
  if (right === undefined) return -1
  return left - right
}
