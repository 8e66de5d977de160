/** The debugging session of one page, through which the host runs scripts in it and learns the paths of files. */
import { randomUUID } from 'node:crypto'
import type Protocol from 'devtools-protocol'
import type { Command, CommandParams, DevTools } from '../browser/devtools-pipe.ts'
import type { PromptingPage } from './page-dialogs.ts'

export type Target = { readonly targetId: string; readonly sessionId: string }

export type PageSession = PromptingPage & {
  send: DevTools['send']
  /** For commands whose failure only means that the page has gone meanwhile. */
  tell<C extends Command>(method: C, params?: CommandParams<C>): void
  /**
   * Minimised while it is busy, a page may fall asleep: it waits to be drawn, and the browser draws only windows in sight. This has it drawn
   * for a picture that nobody needs.
   */
  wake(): void
  /** Runs in the page's own world, as if the user had just clicked. */
  evaluate(expression: string): Promise<unknown>
  /** The real paths of the files that the expression answers; the browser knows them, a page cannot invent one. */
  pathsOfFiles(expression: string): Promise<string[]>
}

export function createPageSession(devTools: DevTools, { targetId, sessionId }: Target, promptScript: string): PageSession {
  const send: DevTools['send'] = (method, params) => devTools.send(method, params, sessionId)
  const tell: PageSession['tell'] = (method, params) => void send(method, params).catch(() => {})

  async function run(expression: string, options: Partial<Protocol.Runtime.EvaluateRequest>) {
    const { result, exceptionDetails } = await send('Runtime.evaluate', { expression, userGesture: true, awaitPromise: true, ...options })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result
  }

  async function runPrompt(expression: string, returnByValue: boolean) {
    const { executionContextId: contextId } = await send('Page.createIsolatedWorld', { frameId: targetId, worldName: 'prompt' })
    return run(`${promptScript};${expression}`, { contextId, returnByValue })
  }

  const pathOf = async (objectId: string): Promise<string> => (await send('DOM.getFileInfo', { objectId })).path

  return {
    send,
    tell,
    wake: () => tell('Page.captureScreenshot', { format: 'jpeg', quality: 0 }),
    evaluate: async (expression) => (await run(expression, { returnByValue: true })).value,
    ask: async (expression) => (await runPrompt(expression, true)).value,
    async askForFile(expression) {
      const { objectId } = await runPrompt(expression, false)
      return objectId === undefined ? undefined : pathOf(objectId)
    },
    async pathsOfFiles(expression) {
      // Several drops may be looked up at the same time, and each lets go of its own files alone.
      const objectGroup = randomUUID()
      try {
        const { objectId } = await run(expression, { objectGroup })
        if (objectId === undefined) return []
        const { result } = await send('Runtime.getProperties', { objectId, ownProperties: true })
        const files = result.flatMap(({ value }) => value?.objectId ?? [])
        const paths = await Promise.all(files.map((file) => pathOf(file).catch(() => '')))
        return [...new Set(paths.filter(Boolean))]
      } finally {
        tell('Runtime.releaseObjectGroup', { objectGroup })
      }
    },
  }
}
