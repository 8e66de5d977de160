import { beforeEach, expect, it } from 'vitest'
import type { AdvancedViewerSession } from '#shared/windows/window-records.ts'
import type { Desktop, DesktopWindow, WindowOptions } from '../core/desktop.ts'
import { answerRequest } from '../core/requests.ts'
import { mainWindowClosed, registerMainWindow, resolveWindowId } from '../core/window-registry.ts'
import { validateAdvancedViewerSession } from './check-advanced-session.ts'
import {
  advancedWindowBounds, advancedWindowClosed, advancedWindowMayClose, advancedWindowReady, closeAdvancedWindow, noteAdvancedWork, registerAdvancedWindowRequests,
} from './advanced-windows.ts'

type FakeWindow = DesktopWindow & { readonly heard: string[]; readonly options?: WindowOptions; isClosed: boolean; focused: number }

let lastId = 0
let opened: FakeWindow[] = []
let parent: FakeWindow
/** Windows that have been told to close. As with a real desktop, the notice that they have closed comes later. */
let closing: FakeWindow[] = []

function fakeWindow(options?: WindowOptions): FakeWindow {
  const heard: string[] = []
  const window: FakeWindow = {
    id: ++lastId,
    heard,
    options,
    isClosed: false,
    isFocused: false,
    isCrashed: false,
    focused: 0,
    send: (channel) => heard.push(channel) > 0,
    focus: () => void window.focused++,
    reload: () => {},
    close: () => void closing.push(window),
    processId: async () => undefined,
  }
  return window
}

const finishClosing = () => {
  for (const window of closing.splice(0)) {
    window.isClosed = true
    advancedWindowClosed(window)
  }
}

registerAdvancedWindowRequests({
  workArea: async () => ({ x: 0, y: 0, width: 2000, height: 1000 }),
  async openWindow(options: WindowOptions) {
    await new Promise((resolve) => setTimeout(resolve, 5))
    const window = fakeWindow(options)
    opened.push(window)
    return window
  },
} as unknown as Desktop)

const session = (seriesInstanceUID = '1.2'): AdvancedViewerSession => ({
  kind: 'mpr', seriesInstanceUID, modality: 'CT', instances: [{ filePath: '/a', hasPixelData: true }],
})
const ask = (channel: string, ...args: unknown[]) => answerRequest(parent, parent.id, channel, args)

beforeEach(() => {
  if (parent) mainWindowClosed(parent.id)
  finishClosing()
  opened = []
  parent = fakeWindow()
  registerMainWindow(parent)
})

it('opens one window for a series, however often it is asked', async () => {
  const answers = await Promise.all([ask('viewer:openMprWindow', session()), ask('viewer:openMprWindow', session())])
  expect(answers).toEqual([{ ok: true }, { ok: true }])
  const [window, ...others] = opened
  expect(others).toEqual([])
  expect(window).toMatchObject({ focused: 1, options: { fragment: 'mpr', position: { x: 100, y: 50 }, width: 1800, height: 900 } })
  expect(resolveWindowId(window!.id)).toBe(parent.id)
  const before = window!.heard.length
  advancedWindowReady(window!)
  expect(window!.heard.slice(before)).toEqual(['viewer:initSession'])
  // When the main window has found the rest of the series, it sends that unasked, and the user may be working elsewhere.
  await ask('viewer:openMprWindow', { ...session(), isUnasked: true })
  expect([window!.heard.length, window!.focused]).toEqual([before + 2, 1])
})

it('lets a replaced window go without disturbing the new one', async () => {
  await ask('viewer:openMprWindow', session())
  await ask('viewer:openVolume3dWindow', session())
  await ask('cache:pinSeriesPaths', ['/a'])
  finishClosing()
  expect(opened.map(({ isClosed }) => isClosed)).toEqual([true, false])
  expect(parent.heard).toEqual([])

  opened[1]!.close()
  finishClosing()
  expect(parent.heard).toEqual(['viewer:advancedWindowClosed'])
})

it('asks in a window that holds work before it closes, and tells its main window, which would close it too', async () => {
  await ask('viewer:openMprWindow', session())
  const [mpr] = opened as [FakeWindow]
  expect(advancedWindowMayClose(mpr)).toBe(true)
  noteAdvancedWork(mpr.id, { lengths: 2 })
  expect([advancedWindowMayClose(mpr), mpr.heard.at(-1), parent.heard]).toEqual([false, 'viewer:closeAsked', ['viewer:advancedWindowWork']])
  // The page of the main window has been reloaded.
  advancedWindowReady(parent)
  expect(parent.heard).toHaveLength(2)
  await ask('viewer:openVolume3dWindow', session())
  expect([advancedWindowMayClose(mpr), parent.heard.length]).toEqual([true, 3])
  noteAdvancedWork(mpr.id, { lengths: 3 })
  expect(parent.heard).toHaveLength(3)
})

it('opens a new window while the last one is still closing', async () => {
  await ask('viewer:openMprWindow', session())
  await ask('viewer:closeAdvancedWindow')
  expect(parent.heard).toEqual(['viewer:advancedWindowClosed'])
  await ask('viewer:openMprWindow', session())
  finishClosing()
  expect(opened.map(({ isClosed }) => isClosed)).toEqual([true, false])
  expect(parent.heard).toHaveLength(1)
})

it('opens no window for the rest of a series once the user has closed that of its beginning, or replaced it', async () => {
  const sendRest = () => ask('viewer:openMprWindow', { ...session(), isUnasked: true })
  await ask('viewer:openMprWindow', session())
  await ask('viewer:closeAdvancedWindow')
  expect(await sendRest()).toEqual({ ok: false, reason: 'closed' })
  await ask('viewer:openVolume3dWindow', session())
  expect(await sendRest()).toEqual({ ok: false, reason: 'closed' })
  expect([opened.length, closing]).toEqual([2, [opened[0]]])
})

it('closes with its parent, also when that goes first', async () => {
  const opening = ask('viewer:openMprWindow', session())
  await new Promise((resolve) => setTimeout(resolve))
  mainWindowClosed(parent.id)
  expect(await opening).toMatchObject({ ok: false })
  finishClosing()
  expect(opened[0]?.isClosed).toBe(true)
  expect(() => closeAdvancedWindow(parent.id)).not.toThrow()
})

it('refuses what is not built', async () => {
  expect(await ask('viewer:openSegmentationWindow', {})).toEqual({ ok: false, reason: 'segmentation_disabled' })
  expect(await ask('cache:pinSeriesPaths', 'x')).toEqual({ ok: false })
})

it.each([
  [null, 'not_object'],
  [[], 'not_object'],
  [{ ...session(), kind: 'other' }, 'bad_kind'],
  [{ ...session(), seriesInstanceUID: ' ' }, 'bad_series_uid'],
  [{ ...session(), modality: undefined }, 'bad_modality'],
  [{ ...session(), instances: [] }, 'empty_instances'],
  [{ ...session(), instances: Array.from({ length: 10_001 }, () => ({})) }, 'too_many_instances'],
  [{ ...session(), instances: [{ filePath: '' }] }, 'bad_instance'],
  [{ ...session(), stackSnapshot: { seriesInstanceUID: '1', sliceIndex: 1, voi: [] } }, 'bad_snapshot'],
])('refuses a bad session: %#', (raw, reason) => {
  expect(validateAdvancedViewerSession(raw)).toEqual({ ok: false, reason })
})

it('keeps to a small screen', () => {
  expect(advancedWindowBounds({ x: 10, y: 0, width: 800, height: 600 })).toEqual({ x: 10, y: 0, width: 800, height: 600 })
  expect(advancedWindowBounds({ x: 0, y: 0, width: 1000, height: 700 })).toEqual({ x: 20, y: 30, width: 960, height: 640 })
})
