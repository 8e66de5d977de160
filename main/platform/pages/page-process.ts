/** Which process a page runs in. The browser says so only at the head of a performance trace. */
import { createWorkQueue } from '../../core/work-queue.ts'
import type { DevTools } from '../browser/devtools-pipe.ts'

type TraceEvent = { readonly name: string; readonly args: { readonly data?: { readonly frames?: readonly { readonly processId?: number }[] } } }

export function createProcessFinder(devTools: DevTools): (sessionId: string) => Promise<number | undefined> {
  let found: number | undefined
  let complete = () => {}
  devTools.on('Tracing.dataCollected', ({ value }: { value: readonly TraceEvent[] }) => {
    found ??= value.find(({ name }) => name === 'TracingStartedInBrowser')?.args.data?.frames?.[0]?.processId
  })
  devTools.on('Tracing.tracingComplete', () => complete())
  let traced = ''
  // When a window closes, the browser neither answers its commands any more nor ends its trace.
  devTools.on('Target.detachedFromTarget', ({ sessionId }) => void (sessionId === traced && complete()))

  async function startAndEnd(sessionId: string): Promise<void> {
    const traceConfig = { includedCategories: ['disabled-by-default-devtools.timeline'], excludedCategories: ['*'] }
    await devTools.send('Tracing.start', { transferMode: 'ReportEvents', traceConfig }, sessionId)
    await devTools.send('Tracing.end', undefined, sessionId)
  }

  async function trace(sessionId: string): Promise<number | undefined> {
    found = undefined
    traced = sessionId
    const ended = new Promise<void>((resolve) => (complete = resolve))
    await Promise.race([ended, startAndEnd(sessionId).then(() => ended)])
    return found
  }

  // Which process a page has is found by a trace, and the browser can record only one at a time.
  const inLine = createWorkQueue()
  return (sessionId) => inLine(() => trace(sessionId))
}
