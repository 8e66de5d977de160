/** The paths that the user chose: a page can have the host open these and what lies below them, nothing else. */
import { driveKey, isUnderRoot, realPathOf } from './path-key.ts'

export const MAX_GRANTED_ROOTS = 256

/** Real paths, the oldest grant first, none below another. Clearing starts a new list, so that a grant under way is lost with the old one. */
let grantedRoots: string[] = []
/** The drives of all that was granted, under each name that they had. */
let grantedDrives = new Set<string>()

function isBlank(value: unknown): boolean {
  return typeof value !== 'string' || value.trim() === ''
}

export async function grantPath(path: string, limit = MAX_GRANTED_ROOTS): Promise<void> {
  if (isBlank(path)) return
  const roots = grantedRoots
  const real = await realPathOf(path)
  if (roots !== grantedRoots) return
  grantedDrives.add(driveKey(path)).add(driveKey(real))
  if (roots.some((root) => isUnderRoot(real, root))) return
  const others = roots.filter((root) => !isUnderRoot(root, real))
  roots.splice(0, roots.length, ...[...others, real].slice(-limit))
}

/**
 * A link counts as what it leads to. Paths with `..` are refused, because behind a link they name two folders: the system
 * goes up from the link's target, code that shortens the text goes up from the link, and only one would have been checked.
 */
export async function isGrantedPath(path: string): Promise<boolean> {
  if (isBlank(path) || path.split(/[\\/]/).includes('..') || !grantedDrives.has(driveKey(path))) return false
  const real = await realPathOf(path)
  return grantedRoots.some((root) => isUnderRoot(real, root))
}

export async function assertPathGranted(path: string): Promise<void> {
  if (!(await isGrantedPath(path))) throw new Error('PATH_NOT_GRANTED')
}

export function clearGrantedPaths(): void {
  grantedRoots = []
  grantedDrives = new Set()
}
