/** Opens files and folders that were dropped on the window, or that the system has handed to the program. */
import { MAX_MULTI_SCAN_FOLDERS } from '#shared/settings/limits.ts'
import { isSystemLeftover } from '#shared/system-leftovers.ts'
import type { DropGrant } from '#shared/windows/window-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { noteWish } from './change-source.ts'
import { openSources, type DroppedSource } from './open-sources.ts'
import { loosePathKey } from '../source/loose-path-key.ts'
import { scanSession } from '../source/scan-session.ts'
import { isBusy } from '../source/scan-state.ts'
import { showNotice } from '../source/window-messages.ts'

/** The folder of the path. That of a file which lies directly on a drive keeps its separator: without it, `E:` names any folder of the drive. */
function parentDirPath(path: string): string {
  const end = Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'))
  return end > 0 ? path.slice(0, path[end - 1] === ':' ? end + 1 : end) : path
}

function sourceOf({ path, kind }: DropGrant): DroppedSource {
  if (kind === 'directory') return { kind: 'folder', path }
  return { kind: path.toLowerCase().endsWith('.zip') ? 'zip' : 'file', path }
}

/** Several files of one folder open that folder, since they are most likely images of one study. */
export function sourcesOfDrop(drops: readonly DropGrant[]): readonly DroppedSource[] {
  const sources = new Map<string, DroppedSource>()
  for (const drop of drops) {
    const key = loosePathKey(drop.path)
    if (!sources.has(key)) sources.set(key, sourceOf(drop))
  }
  const items = [...sources.values()]
  const [folder, ...others] = new Set(items.map(({ path }) => parentDirPath(path)))
  const areSiblings = folder !== undefined && others.length === 0 && items.length > 1 && items.every(({ kind }) => kind === 'file')
  return areSiblings ? [{ kind: 'folder', path: folder }] : items
}

export async function openDropped(drops: readonly DropGrant[]): Promise<void> {
  const isOvertaken = noteWish()
  const sources = sourcesOfDrop(drops)
  const [folder] = sources
  const isCommon = folder !== undefined && sources.length < drops.length
  // A whole drive holds much else. It is opened only for more files than can be opened by themselves.
  const isTooMuch = isCommon && folder.path.endsWith('\\') && drops.length < MAX_MULTI_SCAN_FOLDERS
  // The host refuses some folders, such as the user's own, or that of downloads when it also holds this program.
  const isRefused = isCommon && !isTooMuch && !(await vexa.resolveDropPath(folder.path)).ok
  if (!isOvertaken()) await openSources(isTooMuch || isRefused ? drops.map(sourceOf) : sources)
}

/** Opens what was dropped on the window. The host finds out what each file is and whether it may be read. */
export async function openDroppedFiles(files: readonly File[]): Promise<void> {
  if (isBusy(scanSession.getState())) return showNotice((t) => t('scan.dropBusy'))
  const isOvertaken = noteWish()
  const grants = files.length > 0 ? await vexa.grantDroppedFiles(files).catch((error: unknown) => {
    console.error('The host could not take the dropped files:', error)
    return []
  }) : []
  if (isOvertaken()) return undefined
  if (grants.length === 0) return showNotice((t) => t('scan.dropDenied'))
  reportUsage({ type: 'openAsked', launch: 'drop' })
  await openDropped(grants)
  explainLeftOut(files, grants)
}

/**
 * The host lets only so many through, and none that belong to the system. They are not missed if their common folder was opened,
 * which holds them all. If only a disc was opened, that has been explained already.
 */
function explainLeftOut(files: readonly File[], grants: readonly DropGrant[]): void {
  const { scanStatus, scanSource, openedPath, openedSources } = scanSession.getState()
  if (scanStatus === 'error' || scanSource === 'cd' || !grants.some(({ path }) => path === openedPath)) return
  const total = files.filter(({ name }) => !isSystemLeftover(name)).length
  const counts = { left: total - openedSources.length, total, most: MAX_MULTI_SCAN_FOLDERS }
  if (counts.left > 0) showNotice((t) => t(total > MAX_MULTI_SCAN_FOLDERS ? 'scan.dropCut' : 'scan.dropRefused', counts))
}
