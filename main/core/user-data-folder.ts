/** The folder for everything that outlives a run. Start-up prepares it before any store is used. */
import { access, chmod, constants, mkdir, readdir, stat } from 'node:fs/promises'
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

/** Files and folders in which earlier versions kept something. All else in a folder that the user names is his own. */
const EARLIER_NAMES = /^(browser|cd-cache|last-browser|open-requests|unfinished-exports|unsaved-lesions|updates|volume-measurements|(last-open-dialog|library|session-marker|settings)\.json.*)$/
const EARLIER_FOLDERS = ['cache/zip', 'logs/cd-perf']

/** Earlier versions left their files open to others where the user's folder is. What lies in a closed folder is closed, too. */
export async function closeEarlierFiles(): Promise<void> {
  if (process.platform === 'win32') return
  const names = (await readdir(userDataFolder())).filter((name) => EARLIER_NAMES.test(name))
  await Promise.all(
    [...names, ...EARLIER_FOLDERS].map(async (name) => {
      const file = path.join(userDataFolder(), name)
      const { mode } = await stat(file).catch(() => ({ mode: 0 }))
      if (mode & 0o077) await chmod(file, mode & 0o700)
    }),
  )
}
