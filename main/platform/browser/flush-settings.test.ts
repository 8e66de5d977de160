import { appendFile, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import type { DevTools } from './devtools-pipe.ts'
import { flushSettings } from './flush-settings.ts'

/** What has been brought to the disk, as it was then. */
const disk = vi.hoisted(() => ({ looks: 0, texts: [] as string[] }))
vi.mock('node:fs/promises', async (original) => {
  const files = await original<typeof import('node:fs/promises')>()
  const open: typeof files.open = async (...args) => {
    disk.looks++
    const file = await files.open(...args)
    const datasync = file.datasync.bind(file)
    file.datasync = async () => {
      await datasync()
      disk.texts.push(await files.readFile(String(args[0]), 'utf8'))
    }
    return file
  }
  return { ...files, open }
})

const folder = await mkdtemp(path.join(tmpdir(), 'orvelle-flush-'))
afterAll(() => rm(folder, { recursive: true }))

it('brings each change to the disk once the browser has written it, and does nothing while nothing changes', async () => {
  const listeners: Record<string, (params: unknown, sessionId: string) => void> = {}
  const send = vi.fn(async () => {})
  flushSettings({ send, on: (name: string, listener: never) => void (listeners[name] = listener) } as unknown as DevTools, folder)
  listeners['Target.attachedToTarget']!({ sessionId: 'page' }, '')
  expect(send).toHaveBeenCalledWith('DOMStorage.enable', undefined, 'page')
  const storage = path.join(folder, 'Default/Local Storage/leveldb')
  await mkdir(storage, { recursive: true })
  const log = path.join(storage, '000003.log')
  await writeFile(log, 'first ')
  expect(disk.looks).toBe(0)

  const change = (isLocalStorage: boolean) => listeners['DOMStorage.domStorageItemUpdated']!({ storageId: { isLocalStorage } }, 'page')
  change(false)
  expect(disk.looks).toBe(0)
  change(true)
  await vi.waitFor(() => expect(disk.texts).toEqual(['first ']))
  // Two changes may come so close to each other that the browser writes them one after the other.
  await appendFile(log, 'second')
  await vi.waitFor(() => expect(disk.texts).toEqual(['first ', 'first second']))
})
