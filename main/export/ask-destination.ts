import { existsSync } from 'node:fs'
import path from 'node:path'
import type { FileFilter } from '#bridge/channels.ts'
import type { Desktop } from '../core/desktop.ts'
import { isFolderThere } from '../core/folder-there.ts'
import { askingPage } from '../core/requests.ts'
import { getWindowOfPage } from '../core/window-registry.ts'

/** The folder of the last export in this run. */
let lastFolder: string | undefined

/** Some systems answer the name just as the user typed it, and no program opens a picture whose name has no ending. */
function withExtension(file: string, filters: readonly FileFilter[]): string {
  const extensions = filters.flatMap((filter) => filter.extensions)
  const [first = '*'] = extensions
  const isFitting = extensions.includes('*') || extensions.some((extension) => file.toLowerCase().endsWith(`.${extension.toLowerCase()}`))
  return first === '*' || isFitting ? file : `${file}.${first}`
}

type Question = {
  readonly title: string
  readonly defaultName: string
  readonly filters: readonly FileFilter[]
  /** Closes the dialog. */
  readonly signal: AbortSignal
}

/** Lets the signal close a dialog. Each dialog needs an ending of its own, since the next one of its window uses that as well. */
export function endingWith(signal: AbortSignal): AbortController {
  const ending = new AbortController()
  if (signal.aborted) ending.abort()
  signal.addEventListener('abort', () => ending.abort(), { once: true })
  return ending
}

/** Asks the user where to save a file. Answers its path, or undefined if the user cancels. */
export async function askDestination(desktop: Desktop, { title, defaultName, filters, signal }: Question): Promise<string | undefined> {
  const owner = getWindowOfPage(askingPage().id)
  const name = path.basename(defaultName)
  // A stick may be out again, and macOS shows no dialog that begins in a folder that is missing.
  let defaultPath = lastFolder && (await isFolderThere(lastFolder)) ? path.join(lastFolder, name) : name
  for (;;) {
    const chosen = signal.aborted ? undefined : await desktop.pickSaveFile(owner, { title, defaultPath, filters }, endingWith(signal))
    if (!chosen || signal.aborted) return undefined
    const file = withExtension(chosen, filters)
    lastFolder = path.dirname(file)
    // With the ending added, the name may be that of another file. The dialog has not asked the user whether to replace it.
    if (file === chosen || !existsSync(file)) return file
    defaultPath = file
  }
}
