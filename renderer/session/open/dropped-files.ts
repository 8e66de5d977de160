/** Opens files and folders that were dropped on the window, or that the system has handed to the program. */
import { MAX_MULTI_SCAN_FOLDERS } from '#shared/settings/limits.ts'
import type { DropGrant } from '#shared/windows/window-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { openDicomFilePath, openFolderPath, openMultipleSources, openZipPath, type DroppedSource } from './open-sources.ts'
import { loosePathKey } from '../source/loose-path-key.ts'
import { scanSession } from '../source/scan-session.ts'
import { isBusy } from '../source/scan-state.ts'
import { showNotice } from '../source/window-messages.ts'

type DropRoute =
  | { readonly action: 'folder' | 'zip' | 'file'; readonly path: string }
  | { readonly action: 'multi'; readonly items: readonly DroppedSource[] }

const isZipPath = (path: string): boolean => path.toLowerCase().endsWith('.zip')

/** The folder of the path. Answers the path itself if it has none. */
function parentDirPath(path: string): string {
  const end = Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'))
  return end > 0 ? path.slice(0, end) : path
}

function sourceOf({ path, kind }: DropGrant): DroppedSource | undefined {
  if (kind === 'directory') return { kind: 'folder', path }
  return isZipPath(path) ? { kind: 'zip', path } : undefined
}

/**
 * Folders and archives are opened, and files beside them are left out. Several files of one folder open that folder, since
 * they are most likely images of one study.
 */
export function routeDroppedPaths(drops: readonly DropGrant[]): DropRoute | undefined {
  const [first, ...others] = drops
  if (!first) return undefined
  const sources = new Map<string, DroppedSource>()
  for (const drop of drops) {
    const source = sourceOf(drop)
    if (source && !sources.has(loosePathKey(source.path))) sources.set(loosePathKey(source.path), source)
  }
  const items = [...sources.values()]
  if (items.length > 1) return { action: 'multi', items }
  if (items[0]) return { action: items[0].kind, path: items[0].path }
  const folder = parentDirPath(first.path)
  const areSiblings = others.length > 0 && others.every(({ path }) => parentDirPath(path) === folder)
  return areSiblings ? { action: 'folder', path: folder } : { action: 'file', path: first.path }
}

export async function openDropped(drops: readonly DropGrant[]): Promise<void> {
  const route = routeDroppedPaths(drops)
  if (route?.action === 'multi') await openMultipleSources(route.items)
  else if (route?.action === 'folder') await openFolderPath(route.path)
  else if (route?.action === 'zip') await openZipPath(route.path)
  else if (route) await openDicomFilePath(route.path)
}

/** Opens what was dropped on the window. The host finds out what each file is and whether it may be read. */
export async function openDroppedFiles(files: readonly File[]): Promise<void> {
  if (isBusy(scanSession.getState())) return showNotice((t) => t('scan.dropBusy'))
  const grants = files.length > 0 ? await vexa.grantDroppedFiles(files) : []
  if (grants.length === 0) return showNotice((t) => t('scan.dropDenied'))
  reportUsage({ type: 'openAsked', launch: 'drop' })
  await openDropped(grants)
  if (files.length > MAX_MULTI_SCAN_FOLDERS) explainCut(files.length, grants)
}

/** The host lets only so many through. The others are not missed if their common folder was opened, which holds them all. */
function explainCut(total: number, grants: readonly DropGrant[]): void {
  const { scanStatus, openedPath, openedSources } = scanSession.getState()
  if (scanStatus === 'error' || !grants.some(({ path }) => path === openedPath)) return
  const counts = { left: total - openedSources.length, total, most: MAX_MULTI_SCAN_FOLDERS }
  showNotice((t) => t('scan.dropCut', counts))
}
