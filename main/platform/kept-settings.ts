/**
 * The user's settings lie in the browser's storage, which the browser may lose: where a policy clears it, where all windows are
 * private ones, after a power cut, and when another browser is used. So the host keeps them in a file, and puts them back at each start.
 */
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { isPlainRecord } from '#shared/plain-record.ts'
import { readStoreFile, SCHEMA_VERSION, writeStoreFile } from '../stores/store-file.ts'
import type { DevTools } from './browser/devtools-pipe.ts'
import { PAGE_ORIGIN } from './browser/page-address.ts'
import type { ChromiumWindow } from './pages/chromium-window.ts'
import type { PageSession } from './pages/page-session.ts'

/** Changes that follow each other within this time are written together. */
const GATHER_MS = 50

const STORAGE = { securityOrigin: PAGE_ORIGIN, isLocalStorage: true }

/** Runs in the page. The host's list is newer than what the browser has, which writes its storage late. */
const putBack = (settings: ReadonlyMap<string, string>) => `{
  const kept = new Map(${JSON.stringify([...settings])})
  for (const key of Object.keys(localStorage)) if (!kept.has(key)) localStorage.removeItem(key)
  for (const [key, value] of kept) localStorage.setItem(key, value)
}`

export type KeptSettings = {
  /** Call for the first window, before its page loads. All others find the settings in the browser's storage. */
  putInto(window: ChromiumWindow): void
  /** Call before a page is closed: the browser tells of a change only some time after it, and not at all once the page has gone. */
  takeFrom(page: PageSession): Promise<void>
  /** Settles when all changes are on the disk. Call at the end: what could not be written before is tried once more. */
  saved(): Promise<void>
}

async function readSettings(file: string): Promise<Map<string, string> | undefined> {
  const stored = await readStoreFile(file).catch(() => undefined)
  if (stored?.state !== 'read' || !isPlainRecord(stored.json.settings)) return undefined
  return new Map(Object.entries(stored.json.settings).map(([key, value]) => [key, String(value)]))
}

/** Call before the host attaches to the pages, which tell of each change. */
export async function keepSettings({ on, send }: DevTools, userData: string): Promise<KeptSettings> {
  const file = path.join(userData, 'settings.json')
  const stored = await readSettings(file)
  const settings = stored ?? new Map<string, string>()

  let saving: Promise<void> | undefined
  let isChanged = false
  /** The file could not be written, as when the disk was full for a moment or a virus scanner held it. */
  let hasFailed = false
  async function save(): Promise<void> {
    do {
      await delay(GATHER_MS)
      isChanged = hasFailed = false
      const text = JSON.stringify({ schemaVersion: SCHEMA_VERSION, settings: Object.fromEntries(settings) })
      await writeStoreFile(file, text).catch((error: NodeJS.ErrnoException) => {
        hasFailed = true
        console.warn('[settings] are not saved:', error.code)
      })
    } while (isChanged)
    saving = undefined
  }
  function change(key: string, value: string | undefined): void {
    if (settings.get(key) === value) return
    if (value === undefined) settings.delete(key)
    else settings.set(key, value)
    isChanged = true
    saving ??= save()
  }
  on('DOMStorage.domStorageItemAdded', ({ storageId, key, newValue }) => storageId.isLocalStorage && change(key, newValue))
  on('DOMStorage.domStorageItemUpdated', ({ storageId, key, newValue }) => storageId.isLocalStorage && change(key, newValue))
  on('DOMStorage.domStorageItemRemoved', ({ storageId, key }) => storageId.isLocalStorage && change(key, undefined))
  on('Target.attachedToTarget', ({ sessionId }) => {
    send('DOMStorage.enable', undefined, sessionId).catch(() => {
      // The page has gone meanwhile.
    })
  })

  async function takeFrom(page: PageSession): Promise<void> {
    const { entries } = await page.send('DOMStorage.getDOMStorageItems', { storageId: STORAGE })
    for (const [key, value] of entries) change(key!, value)
  }

  /** An earlier version has left the settings with the browser alone. */
  async function takeOver({ arrived, page }: ChromiumWindow): Promise<void> {
    await arrived
    await takeFrom(page)
  }

  async function putBackInto({ arrived, page }: ChromiumWindow): Promise<void> {
    const { identifier } = await page.send('Page.addScriptToEvaluateOnNewDocument', { source: putBack(settings) })
    await arrived
    // A reloaded page finds newer settings in the browser's storage.
    await page.send('Page.removeScriptToEvaluateOnNewDocument', { identifier })
  }

  const unlessClosed = (work: Promise<void>) =>
    work.catch(() => {
      // The window has closed meanwhile.
    })

  return {
    putInto: (window) => void unlessClosed(stored ? putBackInto(window) : takeOver(window)),
    takeFrom: (page) => unlessClosed(takeFrom(page)),
    async saved() {
      await saving
      if (hasFailed) await save()
    },
  }
}
