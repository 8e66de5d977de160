/** Answers where to scroll when the content changes its length, so that what was in the middle of the stage stays there. */
export function keepMiddle(scroll: number, room: number, before: number, now: number): number {
  return ((scroll + room / 2) / before) * now - room / 2
}
