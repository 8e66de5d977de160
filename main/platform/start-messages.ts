/** Messages about a start that brings up no window. There is no page yet that could show them. */
import { mkdtemp, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { tMain } from '../core/host-texts.ts'
import { showDialog } from './dialogs.ts'
import { openExternal } from './system/open-external.ts'

const NAME = 'Orvelle'

const escaped = (text: string) => text.replace(/[&<]/g, (letter) => `&#${letter.charCodeAt(0)};`)

/** Some hospitals do not let programs show dialogs, and some systems have no program for them. The user's own browser can show a file. */
async function showAsFile(message: string): Promise<undefined> {
  const file = path.join(await mkdtemp(path.join(tmpdir(), 'orvelle-message-')), `${NAME}.html`)
  const style = 'max-width: 40em; margin: 3em auto; font: 18px/1.5 sans-serif; white-space: pre-wrap'
  await writeFile(file, `<!doctype html><meta charset="utf-8"><title>${NAME}</title><p style="${style}">${escaped(message)}`)
  await openExternal(pathToFileURL(file).href)
}

/** Settles when the user has read the message, as far as that can be known. */
export async function showFailure(message: string): Promise<void> {
  const shown = showDialog(undefined, undefined, { ask: 'message', kind: 'error', title: NAME, message, buttons: ['OK'] })
  await shown.catch(() => showAsFile(message)).catch(() => {
    // The message is also in the output.
  })
}

/** Asks whether to wait for a window that is late. The question can be closed by its `ending`. */
export async function wantsToWait(ending: AbortController): Promise<boolean> {
  const message = tMain('start.late')
  console.error(message)
  const buttons = [tMain('start.end'), tMain('start.wait')]
  const answered = showDialog(undefined, undefined, { ask: 'message', kind: 'question', title: NAME, message, buttons, comesUnasked: true }, ending)
  return (await answered.catch(() => showAsFile(message)).catch(() => undefined)) !== 0
}
