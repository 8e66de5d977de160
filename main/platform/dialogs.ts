/** Shows a dialog of the system, or one inside a page where the system has none. */
import { readFile, writeFile } from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'
import { testSetting } from './browser/test-setting.ts'
import { showPageDialog, type PromptingPage } from './pages/page-dialogs.ts'
import { NoDialogTool, showSystemDialog, type DialogAnswer, type DialogRequest } from './system/system-dialogs.ts'

/** A test writes its answers to this file, one in a line as JSON; null cancels. */
const testAnswers = testSetting() && process.env.ORVELLE_TEST_ANSWERS

async function awaitTestAnswer(file: string, request: DialogRequest): Promise<DialogAnswer> {
  console.log(`[dialog] ${JSON.stringify(request)}`)
  for (;;) {
    const [first, ...others] = (await readFile(file, 'utf8').catch(() => '')).split('\n').filter(Boolean)
    if (first !== undefined) {
      await writeFile(file, others.join('\n'))
      return JSON.parse(first) ?? undefined
    }
    await delay(20)
  }
}

export async function showDialog(page: PromptingPage | undefined, request: DialogRequest): Promise<DialogAnswer> {
  if (testAnswers) return awaitTestAnswer(testAnswers, request)
  try {
    return await showSystemDialog(request)
  } catch (error) {
    if (!(error instanceof NoDialogTool) || !page) throw error
    return showPageDialog(page, request)
  }
}
