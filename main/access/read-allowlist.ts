/** What a window may read: the sources it has open at the moment, and nothing that links lead to outside them. */
import path from 'node:path'
import type { SourceType } from '#shared/studies/library-records.ts'
import { perWindow } from '../core/window-scope.ts'
import { driveKey, isUnderRoot, pathKey, realPathOf } from './path-key.ts'

type Root = {
  /** A folder, or a single file. */
  readonly source: string
  /** The source with its links followed when it was opened, so that a link changed later opens nothing else. */
  readonly real: Promise<string>
  /** The only files in the source that may be read; all of them when absent. */
  readonly listed?: Set<string>
}

type Allowlist = {
  roots: readonly Root[]
  /** Files known to lie in the roots. They need no second check, so that a file in memory never waits for a busy disk. */
  inside: Set<string>
}

const allowlist = perWindow<Allowlist>(() => ({ roots: [], inside: new Set() }))

const rootAt = (source: string): Root => ({ source, real: realPathOf(source) })

function setRoots(roots: readonly Root[]): void {
  const list = allowlist()
  list.inside = new Set()
  list.roots = roots
}

export function setAllowedReadRoots(folders: readonly string[]): void {
  setRoots(folders.map(rootAt))
}

/** A single file opens with others of its folder, but of these only the ones become readable that its scan lists. */
export function setAllowlistForOpenSource(source: string, sourceType: SourceType): void {
  setRoots(sourceType === 'file' ? [rootAt(source), { ...rootAt(path.dirname(source)), listed: new Set() }] : [rootAt(source)])
}

/** Call before a page hears of the files. In a folder that is open as a whole they are readable without it. */
export function allowListedFiles(files: Iterable<string>): void {
  for (const { listed } of allowlist().roots) if (listed) for (const file of files) listed.add(pathKey(file))
}

/** The disc alone: its directory can name files anywhere, which must not open the way to them. */
export function setAllowedReadRootsForCd(mountPath: string): void {
  setAllowedReadRoots([mountPath])
}

/** The file's real path, if the window may read it. Open this path and not the file's name, which may lead elsewhere a moment later. */
export async function allowedPath(file: string): Promise<string | undefined> {
  const { roots, inside } = allowlist()
  if (!file || !roots.some(({ source }) => driveKey(source) === driveKey(file))) return undefined
  const found = await realPathOf(file)
  for (const { source, real, listed } of roots) {
    const root = await real
    if (!isUnderRoot(found, root) || (listed && !listed.has(pathKey(path.join(source, path.relative(root, found)))))) continue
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

/** Closes the sources of all windows. */
export function clearAllowedReadRoots(): void {
  for (const list of allowlist.all().values()) {
    list.roots = []
    list.inside = new Set()
  }
}

/** Whether any window has the folder, or something in it, open. */
export function isOpenStudyRoot(folder: string): boolean {
  return [...allowlist.all().values()].some((list) => list.roots.some((root) => isUnderRoot(root.source, folder)))
}
