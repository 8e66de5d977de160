import { mkdir, mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import type { DevTools } from './browser/devtools-pipe.ts'
import { keepSettings } from './kept-settings.ts'

test('a setting that could not be written when it was made is written at the end', async () => {
  const userData = await mkdtemp(path.join(tmpdir(), 'orvelle-settings-'))
  const file = path.join(userData, 'settings.json')
  const listeners = new Map<string, (params: object) => void>()
  const devTools = { on: (event: string, listener: (params: object) => void) => void listeners.set(event, listener) }
  const settings = await keepSettings(devTools as unknown as DevTools, userData)
  // Nothing can take the place of a folder that holds something.
  await mkdir(path.join(file, 'held'), { recursive: true })
  listeners.get('DOMStorage.domStorageItemAdded')!({ storageId: { isLocalStorage: true }, key: 'locale', newValue: 'tr' })
  await settings.saved()
  await rm(file, { recursive: true })
  await settings.saved()
  expect(JSON.parse(await readFile(file, 'utf8'))).toMatchObject({ settings: { locale: 'tr' } })
  await rm(userData, { recursive: true })
})
