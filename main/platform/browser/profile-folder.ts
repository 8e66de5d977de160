/** The browser's folder: with the program's other data, unless the browser may not write there. */
import { createHash } from 'node:crypto'
import { existsSync, lstatSync, readdirSync, readlinkSync } from 'node:fs'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { homedir, hostname } from 'node:os'
import path from 'node:path'
import { OWN_FILE, OWN_FOLDER } from '../../core/user-data-folder.ts'
import { REPORTS } from './crash-reports.ts'
import { snapOf } from './snap.ts'

/** The folder that a snap may write to. Programs on different data have different folders. */
function folderInSnap(snap: string, userData: string): string {
  return path.join(homedir(), 'snap', snap, 'common', `orvelle-${createHash('sha256').update(userData).digest('hex').slice(0, 12)}`)
}

function installedSnaps(): string[] {
  try {
    return readdirSync(path.join(homedir(), 'snap'))
  } catch {
    return []
  }
}

/** A running browser marks its folder with this link, which names the computer and the process, or on Windows with a file. */
const LOCK = process.platform === 'win32' ? 'lockfile' : 'SingletonLock'

/**
 * When the computer has got another name since a browser was killed, the next one asks whether the folder is in use elsewhere. The
 * host has a lock of its own, so nobody need be asked.
 */
async function removeForeignLock(folder: string): Promise<void> {
  const lock = path.join(folder, LOCK)
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) await rm(lock, { force: true })
  } catch {
    // There is no such link.
  }
}

/** Where a browser without the setting below keeps the titles of all windows. */
const HISTORY = ['History', 'History-journal', 'Top Sites', 'Top Sites-journal']

/** A browser hands these to the mail program without a question. The host does it for the pages, once it has looked at the address. */
const MAIL_ADDRESSES = ['mailto:*', 'news:*', 'snews:*']

/**
 * What no flag tells the browser, only its own settings: to keep no history, since the title of a window may name the patient, and to
 * write no mails. The history that it has kept for earlier versions of the program goes, and so does the folder into which the user has
 * last printed a PDF: that may be the patient's.
 */
export async function writeSettings(folder: string): Promise<void> {
  const profile = path.join(folder, 'Default')
  const file = path.join(profile, 'Preferences')
  try {
    // Settings that were damaged, as by a power cut, are lost to the browser, too.
    const settings = await readFile(file, 'utf8').then(JSON.parse).catch(() => ({}))
    if (settings.history?.saving_disabled && settings.policy?.url_blocklist && !settings.savefile) return
    await mkdir(profile, OWN_FOLDER)
    for (const name of HISTORY) await rm(path.join(profile, name), { force: true })
    const history = { ...settings.history, saving_disabled: true }
    await writeFile(file, JSON.stringify({ ...settings, savefile: undefined, history, policy: { ...settings.policy, url_blocklist: MAIL_ADDRESSES } }), OWN_FILE)
  } catch (error) {
    // The browser of a program that was killed may still hold the files. The next start tries again.
    console.warn('[browser] keeps a history:', (error as NodeJS.ErrnoException).code ?? error)
  }
}

/** Answers the browser's folder. Another browser's may name patients as well, so it goes when the user has changed his browser. */
export async function prepareProfileFolder(program: string, userData: string): Promise<string> {
  const usual = path.join(userData, 'browser')
  const snap = snapOf(program)
  const folder = snap ? folderInSnap(snap, userData) : usual
  await mkdir(folder, OWN_FOLDER)
  const others = [usual, ...installedSnaps().map((name) => folderInSnap(name, userData))].filter((other) => other !== folder && existsSync(other))
  for (const other of others) await rm(other, { recursive: true, force: true, maxRetries: 5 })
  await removeForeignLock(folder)
  await writeSettings(folder)
  return folder
}

function changedAt(file: string): number | undefined {
  try {
    return lstatSync(file).mtimeMs
  } catch {
    // The file has just gone, or Windows keeps it to the browser.
    return undefined
  }
}

/** Call before a browser starts. The answer tells whether it uses the folder, and not another one that a policy prescribes. */
export function watchFolderUse(folder: string): () => boolean {
  const names = () => readdirSync(folder).filter((name) => name !== REPORTS)
  const look = () => names().map((name) => `${name} ${changedAt(path.join(folder, name))}`).join()
  const before = look()
  return () => names().includes(LOCK) || look() !== before
}
