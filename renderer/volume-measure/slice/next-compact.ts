/** Decides whether the drawing tools are shown in a shorter form. They are if the panel is too low for all of them. */
export type Layout = {
  readonly isCompact: boolean
  /** The height of the tools when they were last shown in full, or 0 if they never were. */
  readonly fullHeight: number
}

const SLACK_PX = 2

export function nextCompact({ isCompact, fullHeight }: Layout, height: number, room: number): Layout {
  if (isCompact) return { isCompact: fullHeight === 0 || fullHeight > room, fullHeight }
  return { isCompact: height > room + SLACK_PX, fullHeight: height }
}
