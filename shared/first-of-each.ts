/** The first item of each kind, in their order. */
export const firstOfEach = <Item>(items: readonly Item[], kindOf: (item: Item) => unknown): readonly Item[] =>
  items.filter((item, at) => items.findIndex((other) => kindOf(other) === kindOf(item)) === at)
