/** The folder for everything that outlives a run. Start-up prepares it before any store is used. */
import { access, constants, mkdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'

/**
 * For what the program writes into its folder: no other user may read it, because it may hold patients' names and images. A folder
 * that the user names may be open to others.
 */
export const OWN_FILE = { mode: 0o600 }
export const OWN_FOLDER = { recursive: true, mode: 0o700 } as const

let folder: string | undefined

export function setUserDataFolder(path: string): void {
  folder = path
}

export function userDataFolder(): string {
  if (!folder) throw new Error('The user-data folder is not set')
  return folder
}

function defaultFolder(): string {
  const { LOCALAPPDATA, XDG_DATA_HOME } = process.env
  // Hospitals copy the roaming folder of Windows to a server, and would copy patients' images with it.
  if (process.platform === 'win32') return path.join(LOCALAPPDATA ?? path.join(homedir(), 'AppData/Local'), 'Orvelle')
  if (process.platform === 'darwin') return path.join(homedir(), 'Library/Application Support/Orvelle')
  return path.join(XDG_DATA_HOME || path.join(homedir(), '.local/share'), 'orvelle')
}

/** ORVELLE_USER_DATA names another folder. Programs on different folders know nothing of each other. */
export async function prepareUserDataFolder(): Promise<string> {
  const prepared = path.resolve(process.env.ORVELLE_USER_DATA || defaultFolder())
  await mkdir(prepared, OWN_FOLDER)
  await access(prepared, constants.W_OK)
  setUserDataFolder(prepared)
  return prepared
}
