import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import { storeOpenDialogFolder } from '../access/last-open-folder.ts'
import { grantPath, isGrantedPath } from '../access/path-grants.ts'
import { isPathAllowedForRead, setAllowedReadRoots } from '../access/read-allowlist.ts'
import type { DesktopWindow } from '../core/desktop.ts'
import { localDataGuard } from '../core/local-data-guard.ts'
import { answerRequest } from '../core/requests.ts'
import { setUserDataFolder } from '../core/user-data-folder.ts'
import { registerMainWindow } from '../core/window-registry.ts'
import { runInWindow } from '../core/window-scope.ts'
import { cacheFileBytes, getCachedFileBytes } from '../files/read-cache.ts'
import { registerClearLocalData } from './clear-local-data.ts'

const folder = await mkdtemp(path.join(tmpdir(), 'orvelle-clear-'))
afterAll(() => rm(folder, { recursive: true, force: true }))

const clear = () => answerRequest({ id: 1, send: () => {} }, 1, 'library:clearLocalData', [])

it('tells every window before it empties everything, and says when something was left', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  setUserDataFolder(folder)
  const heard: string[] = []
  for (const id of [1, 2]) {
    registerMainWindow({ id, isClosed: false, send: (channel: string) => void heard.push(`${id} ${channel}`) } as unknown as DesktopWindow)
    runInWindow(id, () => {
      cacheFileBytes('/a', new Uint8Array(1))
      setAllowedReadRoots([folder])
    })
  }
  await grantPath(folder)
  await storeOpenDialogFolder(folder)

  let canDelete = false
  const store = async () => {
    expect(localDataGuard()()).toBe(false)
    if (!canDelete) throw new Error('in use')
    heard.push('store')
  }
  registerClearLocalData([async () => void heard.push('other'), store])
  const takenBefore = localDataGuard()

  expect(await clear()).toEqual({ ok: false })
  expect(heard).toEqual(['1 library:localDataCleared', '2 library:localDataCleared', 'other'])
  expect(await readdir(folder)).toEqual([])
  expect(await isGrantedPath(folder)).toBe(false)
  for (const id of [1, 2]) {
    await runInWindow(id, async () => {
      expect(getCachedFileBytes('/a')).toBeUndefined()
      expect(await isPathAllowedForRead(folder)).toBe(false)
    })
  }

  canDelete = true
  expect(await clear()).toEqual({ ok: true })
  expect([takenBefore(), localDataGuard()()]).toEqual([false, true])
  errors.mockRestore()
})
