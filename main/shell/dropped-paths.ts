/**
 * The real paths of files that were dropped on a page. The browser tells them to the host, so a page
 * can ask for a grant only on what the user really dropped there.
 */
const droppedOn = new Map<number, Set<string>>()

export function noteDroppedPaths(pageId: number, paths: readonly string[]): void {
  const known = droppedOn.get(pageId) ?? new Set()
  for (const path of paths) known.add(path)
  droppedOn.set(pageId, known)
}

/** Each drop can be granted once. */
export function takeDroppedPath(pageId: number, path: string): boolean {
  return droppedOn.get(pageId)?.delete(path) ?? false
}

export function forgetDroppedPaths(pageId: number): void {
  droppedOn.delete(pageId)
}
