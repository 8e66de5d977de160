/** Tells the host whether closing this window would lose something, so that the host asks the page first. */
const held = new Set<'lesions' | 'export'>()

export function holdWork(work: 'lesions' | 'export', isHeld: boolean): void {
  const before = held.size > 0
  if (isHeld) held.add(work)
  else held.delete(work)
  if (held.size > 0 !== before) void vexa.holdWork(!before)
}
