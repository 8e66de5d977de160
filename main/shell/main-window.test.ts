import { readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import type { Desktop, DesktopWindow } from '../core/desktop.ts'
import { answerRequest } from '../core/requests.ts'
import { mainWindowClosed } from '../core/window-registry.ts'
import { runInWindow } from '../core/window-scope.ts'
import { startScanSession } from '../scan/window-scan.ts'
import { registerAdvancedWindowRequests } from './advanced-windows.ts'
import { bypassCloseRatingAndClose, closeAllButUnsaved, closesForUpdate, hasComeSince, mainWindowReady, openMainWindow, registerMainWindowRequests, windowCrashed, windowMayClose } from './main-window.ts'
import { beginSession, endSession, summarisePreviousRun } from './session-marker.ts'

type FakeWindow = DesktopWindow & { readonly asked: number[]; closings: number; isListening: boolean }

let windows: FakeWindow[] = []

const desktop = {
  async openWindow() {
    const asked: number[] = []
    const send = (_channel: string, payload?: { requestId?: number }) => window.isListening && (!payload?.requestId || asked.push(payload.requestId) > 0)
    const window = { id: windows.length + 1, asked, closings: 0, isListening: true, send, focus() {}, close: () => window.closings++ } as unknown as FakeWindow
    windows.push(window)
    return window
  },
  showMessage: async () => 1,
  workArea: async () => ({ x: 0, y: 0, width: 2000, height: 1000 }),
} as unknown as Desktop

const close = (window: FakeWindow) => mainWindowClosed(window.id)
const complete = (window: FakeWindow, requestId: unknown) => answerRequest(window, window.id, 'app:closeRatingComplete', [{ requestId }])

registerMainWindowRequests()
registerAdvancedWindowRequests(desktop)
afterEach(() => windows.forEach(close))

it('asks once, in the last window alone, and closes it on the answer to that question', async () => {
  await openMainWindow(desktop, null)
  await openMainWindow(desktop, null)
  const [first, last] = windows as [FakeWindow, FakeWindow]
  expect(windowMayClose(first)).toBe(true)
  close(first)
  expect([windowMayClose(last), windowMayClose(last)]).toEqual([false, false])
  expect([first.asked.length, last.asked.length]).toEqual([0, 1])
  const requestId = last.asked[0]!
  expect(await complete(last, requestId + 1)).toEqual({ ok: true })
  expect(last.closings).toBe(0)
  await complete(last, requestId + 0.7)
  expect(last.closings).toBe(1)
  await expect(complete(first, requestId)).rejects.toThrow('UNAUTHORIZED_CLOSE_RATING_SENDER')
})

it('takes further starts for the same wish until its window has come', async () => {
  await openMainWindow(desktop, '/disc')
  const began = Date.now()
  expect([hasComeSince(began, '/disc'), hasComeSince(began, '/other')]).toEqual([true, false])
  mainWindowReady(windows.at(-1)!)
  expect([hasComeSince(began - 1, '/disc'), hasComeSince(Date.now(), '/disc')]).toEqual([true, false])
})

it('asks in any window that holds unsaved work, for as long as the user stays, and leaves its MPR window open until then', async () => {
  vi.useFakeTimers()
  await openMainWindow(desktop, null)
  await openMainWindow(desktop, null)
  const [first, last] = windows.slice(-2) as [FakeWindow, FakeWindow]
  const hold = (holdsWork: boolean) => answerRequest(first, first.id, 'app:holdWork', [{ lengths: holdsWork ? 1 : 0 }])
  await hold(true)
  await answerRequest(first, first.id, 'viewer:openMprWindow', [{ seriesInstanceUID: '1.2', modality: 'CT', instances: [{ filePath: '/a', hasPixelData: true }] }])
  const mpr = windows.at(-1)!
  expect([windowMayClose(first), windowMayClose(last), windowMayClose(mpr)]).toEqual([false, true, true])
  // Whoever clears the local data closes the studies of all windows.
  const inOthers = (window: FakeWindow) => answerRequest(window, window.id, 'app:workInOtherWindows', [])
  expect([await inOthers(last), await inOthers(first)]).toEqual([{ lengths: 1 }, {}])
  vi.advanceTimersByTime(60 * 60_000)
  expect([first.closings, mpr.closings]).toEqual([0, 0])
  closeAllButUnsaved()
  expect([first.closings, last.closings]).toEqual([0, 1])
  expect(closesForUpdate()).toBe(true)
  // The user has kept his window open, and closes it later.
  await hold(false)
  expect(windowMayClose(first)).toBe(true)
  expect([closesForUpdate(), mpr.closings]).toEqual([false, 1])
  vi.useRealTimers()
})

it('ends what a page was opening when it crashed', async () => {
  vi.spyOn(console, 'error').mockReturnValueOnce()
  await openMainWindow(desktop, null)
  const window = windows.at(-1)!
  const signal = runInWindow(window.id, () => startScanSession())
  await windowCrashed(desktop, window, 'crashed, 5')
  expect(signal.aborted).toBe(true)
})

it('asks what to do with a page that crashes after the user has decided to stay, and asks him anew when he closes it later', async () => {
  vi.spyOn(console, 'error').mockReturnValueOnce()
  await openMainWindow(desktop, null)
  const window = windows.at(-1)!
  await answerRequest(window, window.id, 'app:holdWork', [{ lengths: 1 }])
  expect(windowMayClose(window)).toBe(false)
  await answerRequest(window, window.id, 'app:closeCancelled', [window.asked[0]])
  const showMessage = vi.fn(async () => 1)
  await windowCrashed({ ...desktop, showMessage }, window, 'crashed, 5')
  expect([showMessage.mock.calls.length, window.closings]).toEqual([1, 0])
  expect(windowMayClose(window)).toBe(false)
  expect(new Set(window.asked).size).toBe(2)
})

it('counts the program as running again once the user has decided to stay', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'orvelle-stay-'))
  beginSession(folder)
  await openMainWindow(desktop, null)
  const window = windows.at(-1)!
  const endsBy = () => summarisePreviousRun(readFileSync(path.join(folder, 'session-marker.json'), 'utf8'))?.exit_hint
  await answerRequest(window, window.id, 'app:holdWork', [{ lengths: 1 }])
  expect([windowMayClose(window), endsBy()]).toEqual([false, 'close_hang'])
  await answerRequest(window, window.id, 'app:closeCancelled', [window.asked[0]])
  expect(endsBy()).toBe('died_running')
  endSession()
  await rm(folder, { recursive: true })
})

it('no longer asks about what was in an MPR window whose page has crashed', async () => {
  vi.spyOn(console, 'error').mockReturnValueOnce()
  await openMainWindow(desktop, null)
  const main = windows.at(-1)!
  const told = vi.spyOn(main, 'send')
  await answerRequest(main, main.id, 'viewer:openMprWindow', [{ seriesInstanceUID: '1.2', modality: 'CT', instances: [{ filePath: '/a', hasPixelData: true }] }])
  const mpr = windows.at(-1)!
  await answerRequest(mpr, main.id, 'app:holdWork', [{ lengths: 1 }])
  await windowCrashed(desktop, mpr, 'crashed, 5')
  expect(told.mock.calls.filter(([channel]) => channel === 'viewer:advancedWindowWork').map(([, work]) => work)).toEqual([{ lengths: 1 }, {}])
})

it('reloads a crashed page only when the user has not done so in the window', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const reload = vi.fn()
  const crash = async (isCrashed: boolean) => {
    const window = { id: 1, isClosed: false, isCrashed, reload } as unknown as DesktopWindow
    await windowCrashed({ ...desktop, showMessage: async () => 0 }, window, 'crashed, 5')
    return reload.mock.calls.length
  }
  expect([await crash(true), await crash(false)]).toEqual([1, 1])
  vi.restoreAllMocks()
})

it('closes at once where no page can hear the question, and when the computer shuts down', async () => {
  await openMainWindow(desktop, null)
  const window = windows.at(-1)!
  window.isListening = false
  expect(windowMayClose(window)).toBe(true)
  window.isListening = true
  expect(windowMayClose(window)).toBe(false)
  bypassCloseRatingAndClose()
  expect(window.closings).toBe(1)
  expect(windowMayClose(window)).toBe(true)
})
