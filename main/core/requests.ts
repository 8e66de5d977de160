/** Where the host's handlers register, and where a page's request finds its handler. */
import { AsyncLocalStorage } from 'node:async_hooks'
import type { EventChannel, Events, RequestArguments, RequestChannel, RequestReply } from '#bridge/channels.ts'
import { assertWithinBounds } from './request-bounds.ts'
import { runInWindow } from './window-scope.ts'

export type Page = {
  /** The page's own id; an advanced window's page differs from the main window that it acts for. */
  readonly id: number
  /** Sends an event to the page. If the page no longer exists, nothing happens. */
  send<C extends EventChannel>(channel: C, payload: Events[C]): void
}

type Handler<C extends RequestChannel> = (...args: RequestArguments<C>) => RequestReply<C> | Promise<RequestReply<C>>
type Handlers = { readonly [C in RequestChannel]?: Handler<C> }
export type AllHandlers = Required<Handlers>

const handlers = new Map<string, (...args: never[]) => unknown>()
const asking = new AsyncLocalStorage<Page>()

/** Answers what it was given, from which the program tells that no channel is without a handler. */
export function handle<Own extends Handlers>(own: Own): Own {
  for (const [channel, handler] of Object.entries(own)) {
    if (handlers.has(channel)) throw new Error(`${channel} has two handlers`)
    handlers.set(channel, handler)
  }
  return own
}

/** The page that sent the request now running. Call it when the request begins: later callbacks may run for another page. */
export function askingPage(): Page {
  const page = asking.getStore()
  if (!page) throw new Error('No page asked for this')
  return page
}

/** Runs a page's request in the scope of the main window that the page acts for. */
export async function answerRequest(page: Page, windowId: number, channel: string, args: readonly unknown[]): Promise<unknown> {
  const handler = handlers.get(channel)
  if (!handler) throw new Error('NOT_AVAILABLE')
  assertWithinBounds(channel, args)
  return asking.run(page, () => runInWindow(windowId, () => handler(...(args as never[]))))
}
