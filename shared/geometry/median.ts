/** What stands in the middle of many. The two functions differ where an even count has two items there. */

/**
 * The mean of the two in the middle. This is for figures that the user reads or that are multiplied with others. Answers
 * undefined where there are no numbers.
 */
export function median(numbers: readonly number[]): number | undefined {
  const sorted = numbers.toSorted((a, b) => a - b)
  const middle = (sorted.length - 1) / 2
  return sorted.length === 0 ? undefined : (sorted[Math.floor(middle)]! + sorted[Math.ceil(middle)]!) / 2
}

/**
 * The later of the two in the middle. This is for what others are compared with, which has to be one that occurs: where
 * half of the gaps are 1 mm and half are 3 mm, none is 2 mm.
 */
export const middleItem = <Item>(sorted: readonly Item[]): Item | undefined => sorted[Math.floor(sorted.length / 2)]
