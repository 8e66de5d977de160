/*
 * Checks how far the toolbar folds at given widths, by running `foldFurther` until it answers the
 * same record again.
 */
import { expect, test } from 'vitest'
import { foldFurther, isFolded, UNFOLDED, type FoldingGroup } from './folding.ts'

/**
 * Sets the order of the expected lists, which differs from the order in which the groups fold.
 */
const GROUPS: readonly FoldingGroup[] = ['window', 'navigation', 'measure', 'export']

/** Folds as the toolbar does, which is `widths[level]` px wide at each level. */
function foldedIn(seen: number, widths: readonly number[]) {
  let folding = UNFOLDED
  for (let next = foldFurther(folding, widths[0]!, seen); next !== folding; next = foldFurther(folding, widths[folding.level]!, seen)) folding = next
  return { folded: GROUPS.filter((group) => isFolded(folding, group)), wraps: folding.wraps }
}

// At 900 px, 1000 and 950 are both more than 901, so two groups fold, and 850 then fits. At 999 px
// nothing folds, because one px of excess is tolerated.
test.each([
  [1000, [], false],
  [999, [], false],
  [998, ['measure'], false],
  [900, ['measure', 'export'], false],
  [800, ['navigation', 'measure', 'export'], false],
  [700, ['window', 'navigation', 'measure', 'export'], false],
  [600, ['window', 'navigation', 'measure', 'export'], true],
])('a toolbar that needs 1000 px folds no more than it must in %i px', (seen, folded, wraps) => {
  expect(foldedIn(seen, [1000, 950, 850, 750, 650])).toEqual({ folded, wraps })
})
