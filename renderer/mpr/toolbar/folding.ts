/** How the toolbar makes room in a narrow window: its groups fold one after the other, and only then it takes a second row. */

/** The exit belongs to the export group: both lead out of the window. */
const FOLD_ORDER = ['measure', 'export', 'navigation', 'window'] as const
export type FoldingGroup = (typeof FOLD_ORDER)[number]

/** The level is the number of groups that are folded. */
export type Folding = { readonly level: number; readonly wraps: boolean }

export const UNFOLDED: Folding = { level: 0, wraps: false }

export const isFolded = ({ level }: Folding, group: FoldingGroup): boolean => FOLD_ORDER.indexOf(group) < level

/** The next step for a toolbar that holds more than can be seen. Answers the same record once nothing is left to do. */
export function foldFurther(folding: Folding, held: number, seen: number): Folding {
  // Both widths are rounded to whole px.
  if (folding.wraps || held <= seen + 1) return folding
  return folding.level < FOLD_ORDER.length ? { level: folding.level + 1, wraps: false } : { ...folding, wraps: true }
}
