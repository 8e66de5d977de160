import { existsSync } from 'node:fs'
import path from 'node:path'
import type { FileFilter } from '#bridge/channels.ts'
import type { Desktop } from '../core/desktop.ts'
import { askingPage } from '../core/requests.ts'
import { getWindowOfPage } from '../core/window-registry.ts'

/** Where the last export of this run went. */
let lastFolder: string | undefined

/** Some systems give a file the name just as it was typed, and a picture without an ending opens nowhere. */
function withExtension(file: string, filters: readonly FileFilter[]): string {
  const extensions = filters.flatMap((filter) => filter.extensions)
  const [first = '*'] = extensions
  const isFitting = extensions.includes('*') || extensions.some((extension) => file.toLowerCase().endsWith(`.${extension.toLowerCase()}`))
  return first === '*' || isFitting ? file : `${file}.${first}`
}

type Question = { readonly title: string; readonly defaultName: string; readonly filters: readonly FileFilter[] }

/** Nothing when the user closes the dialog. */
export async function askDestination(desktop: Desktop, { title, defaultName, filters }: Question): Promise<string | undefined> {
  const owner = getWindowOfPage(askingPage().id)
  const name = path.basename(defaultName)
  let defaultPath = lastFolder ? path.join(lastFolder, name) : name
  for (;;) {
    const chosen = await desktop.pickSaveFile(owner, { title, defaultPath, filters })
    if (!chosen) return undefined
    const file = withExtension(chosen, filters)
    lastFolder = path.dirname(file)
    // The user was asked about the file that he named, not about this one.
    if (file === chosen || !existsSync(file)) return file
    defaultPath = file
  }
}
