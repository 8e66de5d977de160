import { expect, it } from 'vitest'
import type { Desktop, DesktopWindow } from '../core/desktop.ts'
import { memorySnapshot, openExternalLink, writeClipboardImage } from './system-requests.ts'

const window = { processId: async () => 7 } as DesktopWindow
const png = Uint8Array.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 0])

it('tells the memory of the page that asks and of the whole program', async () => {
  const processes = new Map([[7, { rss: 100, private: 0 }], [8, { rss: 50, private: 20 }]])
  const known = await memorySnapshot({ processMemory: async () => processes } as unknown as Desktop, window)
  expect(known).toMatchObject({ rss: 100, heapUsed: 100 })
  expect(known.appRss).toBeGreaterThan(150)
  expect(known.systemFree ?? 0).toBeLessThan(known.systemTotal)

  for (const processMemory of [async () => new Map(), () => Promise.reject(new Error('gone'))]) {
    const own = await memorySnapshot({ processMemory } as unknown as Desktop, window)
    expect(Object.keys(own).toSorted()).toEqual(['heapUsed', 'rss', 'systemTotal'])
  }
})

const write = (bytes: unknown, answer: Promise<boolean>) =>
  writeClipboardImage({ writeImageToClipboard: () => answer } as unknown as Desktop, window, bytes)

it('says why an image is not on the clipboard', async () => {
  expect(await write(png, Promise.resolve(true))).toEqual({ ok: true })
  expect(await write(new Uint8Array(), Promise.resolve(true))).toEqual({ ok: false, error: 'empty' })
  expect(await write(new Uint8Array(9), Promise.resolve(true))).toEqual({ ok: false, error: 'decode' })
  expect(await write(png, Promise.resolve(false))).toEqual({ ok: false, error: 'decode' })
  expect(await write(png, Promise.reject(new Error('no focus')))).toEqual({ ok: false, error: 'write' })
})

it('opens allowed links alone', async () => {
  const opened: string[] = []
  const desktop = { openExternal: async (address: string) => opened.push(address) > 0 } as unknown as Desktop
  expect(await openExternalLink(desktop, 'https://orvelle.example/help')).toBe(true)
  expect(await openExternalLink(desktop, 'file:///etc/passwd')).toBe(false)
  expect(opened).toEqual(['https://orvelle.example/help'])
})
