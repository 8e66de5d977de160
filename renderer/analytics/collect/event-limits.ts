/** Limits how often an event is sent, since most say nothing new when they come again. */

export type Limit = {
  readonly key: string
  /** How often the event may be sent in all. If this is left out, the number has no limit. */
  readonly times?: number
  /** The least time between two events. */
  readonly everyMs?: number
}

/** Answers whether all limits leave room for one more. Only then it counts as used for each of them. */
export function createLimits(now: () => number = Date.now): (limits: readonly Limit[]) => boolean {
  const used = new Map<string, { readonly count: number; readonly at: number }>()
  return (limits) => {
    const at = now()
    const isOver = ({ key, times = Infinity, everyMs = 0 }: Limit) => {
      const before = used.get(key)
      return before !== undefined && (before.count >= times || at - before.at < everyMs)
    }
    if (limits.some(isOver)) return false
    for (const { key } of limits) used.set(key, { count: (used.get(key)?.count ?? 0) + 1, at })
    return true
  }
}
