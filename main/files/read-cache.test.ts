import { afterEach, expect, test } from 'vitest'
import { dropWindowState, runInWindow } from '../core/window-scope.ts'
import {
  cacheFileBytes,
  clearFileReadCache,
  currentReadGuard,
  getCachedFileBytes,
  isFileReadCacheNearlyFull,
  peekCachedFileBytes,
  pinFilePaths,
} from './read-cache.ts'

const MiB = 1024 * 1024
const store = (...names: string[]): void => names.forEach((name) => cacheFileBytes(name, new Uint8Array(1)))
const held = (...names: string[]): string[] => names.filter((name) => peekCachedFileBytes(name))

afterEach(() => clearFileReadCache(true))

test('drops the file that was used longest ago, a pinned one never', () => {
  const names = Array.from({ length: 2048 }, (_, index) => `file ${index}`)
  pinFilePaths(['file 1'])
  store(...names)
  getCachedFileBytes('file 0')
  peekCachedFileBytes('file 2')
  store('one more')
  expect(held('file 0', 'file 1', 'file 2', 'file 3', 'one more')).toEqual(['file 0', 'file 1', 'file 3', 'one more'])
})

test('keeps no file beside pinned ones that fill the budget, nor one above it', () => {
  pinFilePaths(['pinned'])
  cacheFileBytes('pinned', new Uint8Array(500 * MiB))
  expect(isFileReadCacheNearlyFull()).toBe(true)
  cacheFileBytes('new', new Uint8Array(20 * MiB))
  expect(held('pinned', 'new')).toEqual(['pinned'])
  cacheFileBytes('pinned', new Uint8Array(513 * MiB))
  expect(held('pinned')).toEqual([])
  expect(isFileReadCacheNearlyFull()).toBe(false)
})

test('a window sees, clears and closes only its own files and reads', () => {
  const guards = [1, 2].map((id) =>
    runInWindow(id, () => {
      store('shared name')
      return currentReadGuard()
    }),
  )
  runInWindow(1, () => clearFileReadCache())
  expect([1, 2].map((id) => runInWindow(id, () => held('shared name').length))).toEqual([0, 1])
  expect(guards.map((isCurrent) => isCurrent())).toEqual([false, true])
  runInWindow(2, () => cacheFileBytes('large', new Uint8Array(500 * MiB)))
  dropWindowState(2)
  expect(guards[1]?.()).toBe(false)
  expect(isFileReadCacheNearlyFull()).toBe(false)
})
