/** Which dropped paths may be granted: the user's own files, never the system's or this program's. */
import { homedir, tmpdir } from 'node:os'
import path from 'node:path'
import { userDataFolder } from '../core/user-data-folder.ts'
import { isUnderRoot, pathKey, realPathOf } from './path-key.ts'

export type DropPolicy = {
  readonly platform: NodeJS.Platform
  /** Folders that may not be granted themselves, though what lies in them may. */
  readonly systemRoots: readonly string[]
  /** Neither these folders nor anything in them may be granted. */
  readonly deniedTrees: readonly string[]
  /** Neither these folders nor any folder around them may be granted. */
  readonly protectedTrees: readonly string[]
  readonly opticalMounts: readonly string[]
}

export function dropGrantPolicyContext(opticalMounts: readonly string[]): DropPolicy {
  const { env, platform } = process
  const systemTrees =
    platform === 'win32'
      ? [
          env.SystemRoot ?? env.WINDIR ?? 'C:\\Windows',
          env.ProgramFiles ?? 'C:\\Program Files',
          env['ProgramFiles(x86)'] ?? 'C:\\Program Files (x86)',
          env.ProgramData ?? 'C:\\ProgramData',
        ]
      : ['/etc', '/System', '/Library', '/usr', '/bin', '/sbin']
  return {
    platform,
    // Browsers put what is dropped from inside an archive or a mail into the folder of temporary files.
    systemRoots: [homedir(), tmpdir()],
    deniedTrees: systemTrees,
    protectedTrees: [userDataFolder(), path.dirname(process.argv[1] ?? process.execPath), path.dirname(process.execPath)],
    opticalMounts,
  }
}

function real(paths: readonly string[]): Promise<string[]> {
  return Promise.all(paths.map(realPathOf))
}

/** The same policy for real paths, so that no link leads around it. */
export async function canonicalDropGrantContext(policy: DropPolicy): Promise<DropPolicy> {
  return {
    platform: policy.platform,
    systemRoots: await real(policy.systemRoots),
    deniedTrees: await real(policy.deniedTrees),
    protectedTrees: await real(policy.protectedTrees),
    opticalMounts: await real(policy.opticalMounts),
  }
}

const DEVICE_PATH = /^[\\/]{2}[?.][\\/]/
/** Other shares whose names end with "$" are only hidden; hospitals keep their users' own folders on such. */
const ADMINISTRATIVE_SHARE = /^[\\/]{2}[^\\/]+[\\/](?:[a-z]|admin|ipc)\$(?:[\\/]|$)/i
const DRIVE_OR_FILE_SYSTEM_ROOT = /^(?:[a-z]:\\|\/)$/i

export function isDropGrantAllowed(candidate: string, policy: DropPolicy): boolean {
  const { platform } = policy
  const rules = platform === 'win32' ? path.win32 : path.posix
  if (candidate.includes('\0') || DEVICE_PATH.test(candidate) || ADMINISTRATIVE_SHARE.test(candidate)) return false
  if (candidate.split(/[\\/]/).includes('..') || !rules.isAbsolute(candidate)) return false
  const isSame = (other: string) => pathKey(candidate, platform) === pathKey(other, platform)
  if (DRIVE_OR_FILE_SYSTEM_ROOT.test(rules.resolve(candidate))) {
    if (policy.opticalMounts.some(isSame)) return true
    // On Windows each stick and share has a root of its own, and may be dropped as on other systems.
    if (platform !== 'win32' || policy.deniedTrees.some((tree) => isUnderRoot(tree, candidate, platform))) return false
  }
  return (
    !policy.systemRoots.some(isSame) &&
    !policy.deniedTrees.some((tree) => isUnderRoot(candidate, tree, platform)) &&
    !policy.protectedTrees.some((tree) => isUnderRoot(tree, candidate, platform))
  )
}
