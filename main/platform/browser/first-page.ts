/** Leads a browser that has just started to the program's page, and finds out what keeps it from there. */
import { setTimeout as delay } from 'node:timers/promises'
import { withinTime } from '../../core/time-limit.ts'
import { BrowserEnded, type DevTools } from './devtools-pipe.ts'
import { PAGE_ORIGIN } from './page-address.ts'

/** A browser that is to come to the host for its first page. */
export type ExpectedBrowser = {
  /** Settles when the browser has found the host, which keeps it waiting. */
  readonly asked: Promise<void>
  /** Sends the browser on to the page. Settles when it comes there with the cookie. */
  sendOn(): Promise<void>
}

export type PageSource = {
  readonly port: number
  /** The browser must carry it; it is never on a command line or in an address. */
  readonly cookie: { readonly name: string; readonly value: string }
  expectBrowser(): ExpectedBrowser
}

type Arrival =
  /** A browser may be allowed to show only a part of all images, or none. */
  | { readonly page: 'reached'; readonly showsAll: boolean }
  /** The browser does not find the host. */
  | { readonly page: 'unreachable' }
  | { readonly page: 'refused'; readonly reason: 'toolsForbidden' | 'signInForced' | 'cookiesForbidden' | 'addressForbidden' }

const refused = (reason: Extract<Arrival, { page: 'refused' }>['reason']): Arrival => ({ page: 'refused', reason })

/** How often the host checks what the browser shows, as long as it has not come to the page. */
const CHECK_INTERVAL_MS = 200
/** Most compressed images need a compiler, and all images need the graphics. */
const SHOWS_ALL = "typeof WebAssembly !== 'undefined' && document.createElement('canvas').getContext('webgl2') !== null"
/**
 * Browsers up to version 131 may answer for a page only when it has loaded, and the host has to let it load first. For a page whose window
 * is closed meanwhile, which does not end the browser on macOS, none ever answers.
 */
const PAGE_ANSWER_MS = 1000

/** The browser shows a page of its own when a load fails. It names an error, except where an administrator has blocked the address. */
const FAILURE = "location.protocol === 'chrome-error:' && typeof loadTimeDataRaw !== 'undefined' ? loadTimeDataRaw.errorCode : undefined"
/** The host has refused a browser that came without the cookie. */
const WITHOUT_COOKIE = 'HTTP ERROR 403'

const meaningOf = (failure: string): Arrival => (failure === '' ? refused('addressForbidden') : { page: 'unreachable' })

/** On macOS the browser does not end with its last window. */
async function endWithWindow({ send }: DevTools): Promise<never> {
  await send('Browser.close')
  throw new BrowserEnded('The window has been closed')
}

/** Answers undefined if the browser wants its user to choose a profile or to sign in first. */
async function findPage(devTools: DevTools, asked: Promise<void>): Promise<string | undefined> {
  let hasAsked = false
  void asked.then(() => (hasAsked = true))
  for (;; await delay(10)) {
    const hadPage = hasAsked
    const { targetInfos } = await devTools.send('Target.getTargets')
    const page = targetInfos.find(({ type }) => type === 'page')
    if (page || targetInfos.some(({ url }) => url.includes('://profile-picker'))) return page?.targetId
    if (hadPage) return endWithWindow(devTools)
  }
}

/** The user has closed the window, or pages may not be debugged. */
async function afterFailedAttach(devTools: DevTools, targetId: string): Promise<Arrival> {
  const { targetInfos } = await devTools.send('Target.getTargets')
  return targetInfos.some((target) => target.targetId === targetId) ? refused('toolsForbidden') : endWithWindow(devTools)
}

/** `isPartEnough` saves asking whether the browser can show all images, for which it has to start its graphics. */
export async function leadToPage(devTools: DevTools, cookie: PageSource['cookie'], { asked, sendOn }: ExpectedBrowser, isPartEnough: boolean): Promise<Arrival> {
  const { send } = devTools
  const targetId = await findPage(devTools, asked)
  if (!targetId) return refused('signInForced')
  const isAsked = asked.then(() => true)

  async function letIn(sessionId: string): Promise<Arrival> {
    const showsAll = async () => isPartEnough || (await send('Runtime.evaluate', { expression: SHOWS_ALL }, sessionId)).result.value !== false
    const whenKnown = withinTime(PAGE_ANSWER_MS, showsAll().catch(() => true), true)
    // Set for the page's own profile, which is not the browser's first one where private windows are prescribed.
    await send('Network.setCookie', { ...cookie, url: PAGE_ORIGIN, httpOnly: true, sameSite: 'Strict' }, sessionId)
    const arrived = sendOn().then(() => true)
    while (!(await Promise.race([arrived, delay(CHECK_INTERVAL_MS, false)]))) {
      // Others may ask for the page as well, so the host cannot know whom it has refused. Fails when the user has closed the window.
      const failure = await readFailure(sessionId, arrived)
      if (failure !== undefined) return failure === WITHOUT_COOKIE ? refused('cookiesForbidden') : meaningOf(failure)
    }
    return { page: 'reached', showsAll: await whenKnown }
  }

  function readFailure(sessionId: string, unless: Promise<unknown>): Promise<string | undefined> {
    const asking = send('Runtime.evaluate', { expression: FAILURE }, sessionId).then(({ result }) => result.value as string | undefined)
    return withinTime(PAGE_ANSWER_MS, Promise.race([asking, unless.then(() => undefined)]), undefined)
  }

  async function findFailure(sessionId: string): Promise<Arrival | undefined> {
    const failure = await readFailure(sessionId, asked)
    return failure === undefined ? undefined : meaningOf(failure)
  }

  for (;; await delay(10)) {
    const attached = await send('Target.attachToTarget', { targetId, flatten: true }).catch(() => undefined)
    if (!attached) return afterFailedAttach(devTools, targetId)
    const { sessionId } = attached
    const look = (await Promise.race([isAsked, delay(CHECK_INTERVAL_MS, false)])) ? letIn : findFailure
    // Fails while the page changes from one document to the next.
    const arrival = await look(sessionId).catch(({ message }: Error) => (message.includes("wasn't found") ? refused('toolsForbidden') : undefined))
    // Not awaited, because the browser takes commands in order. Fails when the window has been closed meanwhile.
    void send('Target.detachFromTarget', { sessionId }).catch(() => {})
    if (arrival) return arrival
  }
}
