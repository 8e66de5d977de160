/** Where to scroll to so that what was in the middle of the stage stays there while what it shows changes its length. */
export function keepMiddle(scroll: number, room: number, before: number, now: number): number {
  return ((scroll + room / 2) / before) * now - room / 2
}
