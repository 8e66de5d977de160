/** Dialogs inside a page, where the system has no program for them. */
import { existsSync } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'
import type { PagePrompt, PagePromptAnswer } from '#bridge/wire.ts'
import type { FileDialog } from '../../core/desktop.ts'
import { isFolderThere } from '../../core/folder-there.ts'
import { tMain } from '../../core/host-texts.ts'
import type { DialogAnswer, DialogRequest } from '../system/system-dialogs.ts'

export type PromptingPage = {
  /** Runs the expression where the page's own scripts cannot reach it. */
  ask(expression: string): Promise<unknown>
  /** The real path of the file object that the expression answers. */
  askForFile(expression: string): Promise<string | undefined>
}

const ask = async (page: PromptingPage, prompt: PagePrompt) =>
  (await page.ask(`askInPage(${JSON.stringify(prompt)})`)) as PagePromptAnswer

async function isFolder(written: string): Promise<boolean> {
  return path.isAbsolute(written) && (await stat(written).then((status) => status.isDirectory(), () => false))
}

/** A dialog lists this many folders at most. Nobody reads a longer list. */
const MAX_LISTED_FOLDERS = 2000
const naturalOrder = new Intl.Collator(undefined, { numeric: true })

/** A folder that cannot be read is shown as empty, and the user can go back to the one above. */
async function foldersIn(folder: string): Promise<string[]> {
  const items = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const folders = items.filter((item) => item.isDirectory() && !item.name.startsWith('.')).map(({ name }) => name)
  return folders.toSorted(naturalOrder.compare).slice(0, MAX_LISTED_FOLDERS)
}

/** On Windows no folder lies above the drives, so the top folder of each shows the others, too. */
async function otherDrives(top: string): Promise<string[]> {
  const drives = process.platform === 'win32' ? [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => `${letter}:\\`) : []
  const others: string[] = []
  // One after the other, so that lost ones leave a thread for the rest.
  for (const drive of drives) if (drive !== top && (await isFolderThere(drive))) others.push(drive)
  return others
}

/** No folder is chosen at first, so that a page cannot trick the user into opening one with a single click. */
async function pickFolderInPage(page: PromptingPage, { title, message = '', defaultPath }: FileDialog): Promise<string | undefined> {
  const buttons = [tMain('dialog.selectFolder'), tMain('dialog.cancel')]
  let shown = defaultPath ?? homedir()
  let chosen = ''
  let problem = ''
  for (;;) {
    const parent = path.dirname(shown)
    const above = parent === shown ? null : parent
    const names = [...(above === null ? await otherDrives(shown) : []), ...(await foldersIn(shown))]
    const folder = { path: chosen, hint: tMain('dialog.folderPath'), problem, above, names }
    const answer = await ask(page, { title, message, buttons, folder })
    problem = ''
    const written = path.normalize(answer.path)
    if (answer.button === null) shown = chosen = typeof answer.name === 'string' ? path.resolve(shown, answer.name) : parent
    else if (answer.button !== 0) return undefined
    else if (await isFolder(written)) return written
    else [chosen, problem] = [answer.path, tMain('dialog.folderMissing')]
  }
}

/** Like a browser, this dialog saves into the user's downloads, under a name that is still free. */
function freeDownloadPath(suggested: string): string {
  const downloads = path.join(homedir(), 'Downloads')
  const { name, ext } = path.parse(suggested)
  const folder = existsSync(downloads) ? downloads : homedir()
  for (let copy = 1; ; copy++) {
    const file = path.join(folder, copy === 1 ? name + ext : `${name} (${copy})${ext}`)
    if (!existsSync(file)) return file
  }
}

export async function showPageDialog(page: PromptingPage, request: DialogRequest): Promise<DialogAnswer> {
  switch (request.ask) {
    case 'message':
      return (await ask(page, request)).button ?? request.buttons.length - 1
    case 'save': {
      const file = freeDownloadPath(request.defaultPath ?? 'orvelle')
      const { button } = await ask(page, { title: request.title, message: file, buttons: [tMain('dialog.save'), tMain('dialog.cancel')] })
      return button === 0 ? file : undefined
    }
    case 'file': {
      const accept = (request.filters ?? []).flatMap(({ extensions }) => extensions.map((extension) => `.${extension}`)).join(',')
      return page.askForFile(`pickFileInPage(${JSON.stringify(accept)})`)
    }
    case 'folder':
      return pickFolderInPage(page, request)
  }
}
