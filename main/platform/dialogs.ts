/** Shows a dialog of the system, or one inside a page where the system has none. */
import { readFile, writeFile } from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'
import { testSetting } from './browser/test-setting.ts'
import { showPageDialog, type PromptingPage } from './pages/page-dialogs.ts'
import { cancelled, NoDialogTool, showSystemDialog, type DialogAnswer, type DialogRequest } from './system/system-dialogs.ts'

/** A test writes its answers to this file, one in a line as JSON; null cancels. */
const testAnswers = testSetting() && process.env.ORVELLE_TEST_ANSWERS

async function awaitTestAnswer(file: string, request: DialogRequest, signal: AbortSignal): Promise<DialogAnswer> {
  console.log(`[dialog] ${JSON.stringify(request)}`)
  while (!signal.aborted) {
    const [first, ...others] = (await readFile(file, 'utf8').catch(() => '')).split('\n').filter(Boolean)
    // Once the question is cancelled, the answer is meant for the next one.
    if (first !== undefined && !signal.aborted) {
      await writeFile(file, others.join('\n'))
      return JSON.parse(first) ?? undefined
    }
    await delay(20)
  }
  return cancelled(request)
}

/** What ends the dialog that each window has open, and the one that belongs to none. */
const open = new Map<object | undefined, AbortController>()

/**
 * A window has one dialog at a time: the new one cancels the one before, which may lie hidden behind the window, where the user
 * would not find it. The caller can cancel a dialog by its `ending`. `page` shows the dialog where the system cannot.
 */
export async function showDialog(
  owner: object | undefined,
  page: PromptingPage | undefined,
  request: DialogRequest,
  ending = new AbortController(),
): Promise<DialogAnswer> {
  open.get(owner)?.abort()
  open.set(owner, ending)
  try {
    if (testAnswers) return await awaitTestAnswer(testAnswers, request, ending.signal)
    return await showSystemDialog(request, ending.signal)
  } catch (error) {
    if (!(error instanceof NoDialogTool) || !page) throw error
    // A question that is taken away counts as cancelled. Once it is answered, the page may show another one, which has to stay.
    const takeAway = () => void page.ask('shownPrompt.remove()').catch(() => {})
    ending.signal.addEventListener('abort', takeAway)
    return await showPageDialog(page, request).finally(() => ending.signal.removeEventListener('abort', takeAway))
  } finally {
    if (open.get(owner) === ending) open.delete(owner)
  }
}
