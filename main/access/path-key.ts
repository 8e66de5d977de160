/** How paths are compared everywhere in the host. */
import { realpath } from 'node:fs/promises'
import path from 'node:path'
import { nameOfBytes, systemPath } from '../../workers/header-parse/raw-names.ts'

function rulesOf(platform: NodeJS.Platform): path.PlatformPath {
  return platform === 'win32' ? path.win32 : path.posix
}

/** Two texts with the same key name the same file. Windows and macOS take no notice of case, and macOS writes an umlaut as one letter or as two. */
export function pathKey(file: string, platform: NodeJS.Platform = process.platform): string {
  const absolute = rulesOf(platform).resolve(file)
  if (platform === 'darwin') return absolute.normalize().toLowerCase()
  return platform === 'win32' ? absolute.toLowerCase() : absolute
}

/**
 * Two paths with the same key lie on the same drive or share. Windows signs in to whichever server a path names, even to learn that
 * there is no such file, so ask for nothing on a share from which the user has chosen nothing.
 */
export function driveKey(file: string, platform: NodeJS.Platform = process.platform): string {
  const rules = rulesOf(platform)
  return pathKey(rules.parse(rules.resolve(file)).root, platform)
}

/** Whether the path is the root or lies below it, judged by its text alone. */
export function isUnderRoot(file: string, root: string, platform: NodeJS.Platform = process.platform): boolean {
  if (!file || !root) return false
  const separator = rulesOf(platform).sep
  const fileKey = pathKey(file, platform)
  const rootKey = pathKey(root, platform)
  // A key ends with a separator only when it is the root of a drive or of the file system.
  return fileKey === rootKey || fileKey.startsWith(rootKey.endsWith(separator) ? rootKey : rootKey + separator)
}

const tryRealPath = (file: string) => realpath(systemPath(file), 'buffer').then(nameOfBytes, () => undefined)

/**
 * The path with every link followed, in the system's own way: a step back behind a link leads to the folder above its
 * target, not to the one that the text names. Of a path that does not exist yet, the links are followed as far as it exists.
 */
export async function realPathOf(file: string): Promise<string> {
  const real = await tryRealPath(file)
  if (real !== undefined) return real
  const upwards = [file]
  for (let parent = path.dirname(file); parent !== upwards.at(-1); parent = path.dirname(parent)) upwards.push(parent)
  // All folders above an existing one exist too, so halving finds the lowest; to ask for each of thousands would take a second.
  let missing = 0
  let existing = upwards.length
  let found: string | undefined
  while (existing - missing > 1) {
    const middle = Math.floor((missing + existing) / 2)
    const folder = await tryRealPath(upwards[middle] as string)
    if (folder === undefined) missing = middle
    else [existing, found] = [middle, folder]
  }
  const names = upwards.slice(0, existing).map((missingPath) => path.basename(missingPath))
  return found === undefined ? path.resolve(file) : path.join(found, ...names.toReversed())
}
