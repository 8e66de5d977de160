/**
 * Opens further windows. Only a window that a page opens comes without tabs and address bar, so a page of ours has to do it.
 * Windows that pages open by themselves are closed.
 */
import { withinTime } from '../../core/time-limit.ts'
import type { DevTools } from '../browser/devtools-pipe.ts'
import type { ChromiumWindow } from './chromium-window.ts'
import type { Target } from './page-session.ts'

/** A page that does not answer for this long may only sleep. After twice this time it is caught in an endless loop. */
const SILENT_MS = 2500

type WindowOpener = {
  /** One at a time: the browser does not say which request a new window answers. `adopt` gets the new window at once, before its events. */
  open<Window>(address: string, opener: ChromiumWindow, adopt: (target: Target) => Window): Promise<Window>
}

export function createWindowOpener(devTools: DevTools, onRefused: (sessionId: string, address: string) => void, openedFromOutside: (address: string) => void): WindowOpener {
  let expected: { readonly address: string; adopt(target: Target): void } | undefined
  /** Addresses that pages asked to open; the windows for them follow in the same order. */
  const opening: string[] = []

  devTools.on('Page.windowOpen', ({ url }, sessionId) => {
    opening.push(url)
    if (url !== expected?.address) onRefused(sessionId, url)
  })
  devTools.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, url }, waitingForDebugger }) => {
    // The browser's first window does not wait; it is not opened here.
    if (!waitingForDebugger) return
    const address = opening.shift()
    if (expected && address === expected.address) expected.adopt({ sessionId, targetId })
    else {
      if (address === undefined) openedFromOutside(url)
      void devTools.send('Target.closeTarget', { targetId }).catch(() => {})
      // Both windows share a thread. The page that has opened this one would wait with it, and for ever once it is closed.
      void devTools.send('Runtime.runIfWaitingForDebugger', undefined, sessionId).catch(() => {})
    }
  })

  /** On a Mac, a page that fills the screen opens others as tabs, below an address bar. */
  async function leaveFullScreen(targetId: string): Promise<void> {
    const { windowId, bounds } = await devTools.send('Browser.getWindowForTarget', { targetId })
    if (bounds.windowState === 'fullscreen') await devTools.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
  }

  return {
    async open(address, opener, adopt) {
      if (process.platform === 'darwin') await leaveFullScreen(opener.targetId).catch(() => {})
      return new Promise((resolve, reject) => {
        expected = {
          address,
          adopt(target) {
            expected = undefined
            resolve(adopt(target))
          },
        }
        opener.page.evaluate(`void open('${address}', '_blank', 'popup,noopener')`).catch(reject)
      })
    },
  }
}

/** A window whose page answers. When all pages are caught in endless loops, one of the loops is ended. */
export async function findAnsweringWindow(windows: readonly ChromiumWindow[]): Promise<ChromiumWindow | undefined> {
  // A window opened by an empty page lacks the cookie without which the host refuses it.
  const arrived = windows.map((window) => window.arrived.then(() => window))
  const first = await Promise.race(arrived)
  const answering = Promise.any(arrived.map(async (window) => (await window).page.evaluate('').then(() => window)))
  const isSilent = () => withinTime(SILENT_MS, answering.then(() => false, () => false), true)
  if (await isSilent()) first.page.wake()
  if (await isSilent()) first.page.tell('Runtime.terminateExecution')
  return answering.catch(() => undefined)
}
