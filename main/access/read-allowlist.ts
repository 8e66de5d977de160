/** What a window may read: the sources it has open at the moment, and nothing that links lead to outside them. */
import path from 'node:path'
import type { SourceType } from '#shared/library-records.ts'
import { perWindow } from '../core/window-scope.ts'
import { isUnderRoot, realPathOf } from './path-key.ts'

/** The real path is taken when the root is set, so that a link changed later opens nothing else. */
type Root = { readonly folder: string; readonly real: Promise<string> }

type Allowlist = {
  roots: readonly Root[]
  /** Files found inside while these roots hold: what is in memory must not wait for a busy disk. */
  inside: Set<string>
}

const allowlist = perWindow<Allowlist>(() => ({ roots: [], inside: new Set() }))

export function setAllowedReadRoots(folders: readonly string[]): void {
  const list = allowlist()
  list.inside = new Set()
  list.roots = folders.map((folder) => ({ folder, real: realPathOf(folder) }))
}

/** A file opened by itself may show the rest of its series, so its whole folder becomes readable. */
export function setAllowlistForOpenSource(source: string, sourceType: SourceType): void {
  setAllowedReadRoots([sourceType === 'file' ? path.dirname(source) : source])
}

/** The disc alone: its directory can name files anywhere, which must not open the way to them. */
export function setAllowedReadRootsForCd(mountPath: string): void {
  setAllowedReadRoots([mountPath])
}

export async function isPathAllowedForRead(file: string): Promise<boolean> {
  const { roots, inside } = allowlist()
  if (inside.has(file)) return true
  if (!file || roots.length === 0) return false
  const real = await realPathOf(file)
  for (const root of roots) {
    if (!isUnderRoot(real, await root.real)) continue
    inside.add(file)
    return true
  }
  return false
}

export async function assertPathAllowedForRead(file: string): Promise<void> {
  if (!(await isPathAllowedForRead(file))) throw new Error('PATH_NOT_GRANTED')
}

export function clearAllowedReadRoots(ofAllWindows = false): void {
  for (const list of ofAllWindows ? allowlist.all().values() : [allowlist()]) {
    list.roots = []
    list.inside = new Set()
  }
}

/** Whether any window has the folder, or something in it, open. */
export function isOpenStudyRoot(folder: string): boolean {
  return [...allowlist.all().values()].some((list) => list.roots.some((root) => isUnderRoot(root.folder, folder)))
}
