/** Where the panel is too low for all of the tools, they are shown more shortly, and in full again once that fits. */
export type Layout = {
  readonly isCompact: boolean
  /** How high the tools were when last shown in full; 0 before the first time. */
  readonly fullHeight: number
}

const SLACK_PX = 2

export function nextCompact({ isCompact, fullHeight }: Layout, height: number, room: number): Layout {
  if (isCompact) return { isCompact: fullHeight === 0 || fullHeight > room, fullHeight }
  return { isCompact: height > room + SLACK_PX, fullHeight: height }
}
