/** Dialogs inside a page, where the system has no program for them. */
import { existsSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'
import type { PagePrompt, PagePromptAnswer } from '#bridge/wire.ts'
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

async function isFolder(place: string): Promise<boolean> {
  return path.isAbsolute(place) && (await stat(place).then((status) => status.isDirectory(), () => false))
}

/** As a browser saves: into the user's downloads, beside what is there already. */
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
    case 'message': {
      const message = [request.message, request.detail].filter(Boolean).join('\n\n')
      return (await ask(page, { title: request.title, message, buttons: request.buttons })).button
    }
    case 'save':
      return freeDownloadPath(request.defaultPath ?? 'orvelle')
    case 'file': {
      const accept = (request.filters ?? []).flatMap(({ extensions }) => extensions.map((extension) => `.${extension}`)).join(',')
      return page.askForFile(`pickFileInPage(${JSON.stringify(accept)})`)
    }
    case 'folder': {
      let place = request.defaultPath ?? homedir()
      for (;;) {
        const answer = await ask(page, { title: request.title, message: '', buttons: ['OK', tMain('dialog.cancel')], path: place })
        if (answer.button !== 0) return undefined
        place = answer.path
        if (await isFolder(place)) return place
      }
    }
  }
}
