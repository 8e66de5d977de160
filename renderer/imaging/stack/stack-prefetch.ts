/** Loads the images of a stack behind the one on screen: nearest first, a few at a time. */

type PrefetchPlan<Item> = {
  /** In stack order; may be another list at each asking. */
  readonly items: readonly Item[]
  /** Where the user is, 0-based. */
  readonly focus: number
  /** How far from there to load. */
  readonly reach: number
  /** Loads at the same time. */
  readonly concurrency: number
}

/**
 * The wanted item nearest to the focus, the one after it before the one in front of it, and how far it is from there.
 * None is looked for nearer than `from`.
 */
function nextToLoad<Item>(
  { items, focus, reach }: PrefetchPlan<Item>,
  from: number,
  isWanted: (item: Item) => boolean,
): readonly [item: Item, distance: number] | undefined {
  const furthest = Math.min(reach, Math.max(focus, items.length - 1 - focus))
  for (let distance = from; distance <= furthest; distance++) {
    for (const index of [focus + distance, focus - distance]) {
      const item = items[index]
      if (item !== undefined && isWanted(item)) return [item, distance]
    }
  }
  return undefined
}

export type StackPrefetch = {
  /** Starts, or takes up what the plan meanwhile asks for. */
  run(): void
  stop(): void
}

export function createStackPrefetch<Item>(work: {
  plan(): PrefetchPlan<Item>
  isLoaded(item: Item): boolean
  /** Deals with its own failures: a rejection is a fault of the program. */
  load(item: Item): Promise<void>
  /** Each time that nothing is left to do. */
  onIdle(): void
}): StackPrefetch {
  const underWay = new Set<Item>()
  let isStopped = false
  let isIdle = false

  const isWanted = (item: Item) => !underWay.has(item) && !work.isLoaded(item)
  /** All that is nearer to the focus has been dealt with since `before`: to ask again each time would take seconds for thousands. */
  const goOn = (before?: PrefetchPlan<Item>, from = 0) => {
    if (isStopped) return
    const plan = work.plan()
    let reached = plan.items === before?.items && plan.focus === before.focus ? from : 0
    while (underWay.size < Math.max(1, plan.concurrency)) {
      const next = nextToLoad(plan, reached, isWanted)
      if (!next) break
      const [item, distance] = next
      reached = distance
      isIdle = false
      underWay.add(item)
      void work.load(item).finally(() => {
        underWay.delete(item)
        goOn(plan, distance)
      })
    }
    if (underWay.size === 0 && !isIdle) {
      isIdle = true
      work.onIdle()
    }
  }
  return { run: () => goOn(), stop: () => void (isStopped = true) }
}
