/** Loads the images of a stack in the background, the nearest to the one on screen first, a few at a time. */

type PrefetchPlan<Item> = {
  /** The images in the order of the stack. It may be another list each time. */
  readonly items: readonly Item[]
  /** The index of the image on screen. */
  readonly focus: number
  /** How many images to load on each side of the one on screen. */
  readonly reach: number
  /** How many loads may run at the same time. */
  readonly concurrency: number
}

/**
 * The wanted item nearest to the focus, and its distance from there. Of two equally near items the one behind the focus
 * comes first. Items nearer than `from` are not tried.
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
  /** Starts loading, or goes on with what the plan has come to ask for. */
  run(): void
  stop(): void
}

export function createStackPrefetch<Item>(work: {
  plan(): PrefetchPlan<Item>
  isLoaded(item: Item): boolean
  /** Deals with its own failures. If it rejects, that is a fault of the program. */
  load(item: Item): Promise<void>
  /** Called each time that nothing is left to load. */
  onIdle(): void
}): StackPrefetch {
  const underWay = new Set<Item>()
  let isStopped = false
  let isIdle = false

  const isWanted = (item: Item) => !underWay.has(item) && !work.isLoaded(item)
  /**
   * Items nearer than `from` have been dealt with as long as the plan is still like `before`. To try them again each
   * time would take seconds in a stack of thousands.
   */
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
