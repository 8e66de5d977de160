/** What a window may read: the sources it has open at the moment, and nothing that links lead to outside them. */
import path from 'node:path'
import type { SourceType } from '#shared/studies/library-records.ts'
import { perWindow } from '../core/window-scope.ts'
import { isUnderRoot, pathKey, realPathOf } from './path-key.ts'

type Root = {
  /** A folder, or a single file. */
  readonly place: string
  /** Taken when the root is set, so that a link changed later opens nothing else. */
  readonly real: Promise<string>
  /** Only these files below the place; all of them when absent. */
  readonly listed?: Set<string>
}

type Allowlist = {
  roots: readonly Root[]
  /** Files found inside while these roots hold: what is in memory must not wait for a busy disk. */
  inside: Set<string>
}

const allowlist = perWindow<Allowlist>(() => ({ roots: [], inside: new Set() }))

const rootAt = (place: string): Root => ({ place, real: realPathOf(place) })

function setRoots(roots: readonly Root[]): void {
  const list = allowlist()
  list.inside = new Set()
  list.roots = roots
}

export function setAllowedReadRoots(folders: readonly string[]): void {
  setRoots(folders.map(rootAt))
}

/** Of the folder around a single file only that becomes readable which the file's scan lists. */
export function setAllowlistForOpenSource(source: string, sourceType: SourceType): void {
  setRoots(sourceType === 'file' ? [rootAt(source), { ...rootAt(path.dirname(source)), listed: new Set() }] : [rootAt(source)])
}

/** Call before a page hears of the files. Where whole folders are open they are readable anyway. */
export function allowListedFiles(files: Iterable<string>): void {
  for (const { listed } of allowlist().roots) if (listed) for (const file of files) listed.add(pathKey(file))
}

/** The disc alone: its directory can name files anywhere, which must not open the way to them. */
export function setAllowedReadRootsForCd(mountPath: string): void {
  setAllowedReadRoots([mountPath])
}

/** Where the file really lies, if the window may read it. Whoever opens it opens that place: the name may lead elsewhere a moment later. */
export async function allowedPath(file: string): Promise<string | undefined> {
  const { roots, inside } = allowlist()
  if (!file || roots.length === 0) return undefined
  const found = await realPathOf(file)
  for (const { place, real, listed } of roots) {
    const root = await real
    if (!isUnderRoot(found, root) || (listed && !listed.has(pathKey(path.join(place, path.relative(root, found)))))) continue
    inside.add(file)
    return found
  }
  return undefined
}

export async function isPathAllowedForRead(file: string): Promise<boolean> {
  return allowlist().inside.has(file) || (await allowedPath(file)) !== undefined
}

export async function assertPathAllowedForRead(file: string): Promise<void> {
  if (!(await isPathAllowedForRead(file))) throw new Error('PATH_NOT_GRANTED')
}

/** Of every window. */
export function clearAllowedReadRoots(): void {
  for (const list of allowlist.all().values()) {
    list.roots = []
    list.inside = new Set()
  }
}

/** Whether any window has the folder, or something in it, open. */
export function isOpenStudyRoot(folder: string): boolean {
  return [...allowlist.all().values()].some((list) => list.roots.some((root) => isUnderRoot(root.place, folder)))
}
