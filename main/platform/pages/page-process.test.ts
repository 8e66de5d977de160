import { expect, it } from 'vitest'
import type { DevTools } from '../browser/devtools-pipe.ts'
import { createProcessFinder } from './page-process.ts'

/** Answers no command of a window that has been closed, as the browser does. */
function fakeBrowser() {
  const listeners = new Map<string, (params: unknown, sessionId: string) => void>()
  const closed = new Set<string>()
  const tell = (event: string, params: unknown = {}) => listeners.get(event)?.(params, '')
  const devTools = {
    async send(method: string, _params: unknown, sessionId: string) {
      if (closed.has(sessionId)) return new Promise(() => {})
      if (method !== 'Tracing.end') return {}
      tell('Tracing.dataCollected', { value: [{ name: 'TracingStartedInBrowser', args: { data: { frames: [{ processId: 42 }] } } }] })
      setTimeout(() => tell('Tracing.tracingComplete'))
      return {}
    },
    on: (event: string, listener: (params: unknown, sessionId: string) => void) => void listeners.set(event, listener),
  } as unknown as DevTools
  return { devTools, closed, detach: (sessionId: string) => tell('Target.detachedFromTarget', { sessionId }) }
}

it('finds the process of the next page after a window was closed while it was asked for', async () => {
  const { devTools, closed, detach } = fakeBrowser()
  const findProcess = createProcessFinder(devTools)
  closed.add('closing')
  const ofClosed = findProcess('closing')
  const ofNext = findProcess('open')
  await Promise.resolve()
  detach('closing')
  expect(await ofClosed).toBeUndefined()
  expect(await ofNext).toBe(42)
})
