/** Grants and allowlist on a real file system, links included. */
import { mkdir, mkdtemp, realpath, rename, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { runInWindow } from '../core/window-scope.ts'
import { assertPathGranted, clearGrantedPaths, grantPath, isGrantedPath } from './path-grants.ts'
import { driveKey, isUnderRoot, realPathOf } from './path-key.ts'
import {
  allowListedFiles, assertPathAllowedForRead, clearAllowedReadRoots, isOpenStudyRoot, isPathAllowedForRead, setAllowedReadRoots,
  setAllowlistForOpenSource,
} from './read-allowlist.ts'

let root: string
const at = (...names: string[]) => path.join(root, ...names)

beforeEach(async () => {
  root = await realpath(await mkdtemp(path.join(tmpdir(), 'orvelle-access-')))
  for (const folder of ['a', 'a2', 'b/sub']) await mkdir(at(folder), { recursive: true })
  for (const file of ['a/x', 'a2/x', 'b/x', 'b/sub/y']) await writeFile(at(file), '')
  await symlink(at('b'), at('a/out'), 'junction')
  await symlink(at('a'), at('link-to-a'), 'junction')
  await symlink(at('b/sub'), at('b/down'), 'junction')
})

afterEach(async () => {
  clearGrantedPaths()
  clearAllowedReadRoots()
  await rm(root, { recursive: true, force: true })
})

it.each([
  ['linux', '/data/x', '/data', true],
  ['linux', '/data', '/data/', true],
  ['linux', '/data2/x', '/data', false],
  ['linux', '/DATA/x', '/data', false],
  ['linux', '/data/../etc/x', '/data', false],
  ['linux', '/anything', '/', true],
  ['win32', 'c:\\DATA\\x', 'C:\\data', true],
  ['win32', 'c:\\x', 'C:\\', true],
  ['win32', 'D:\\x', 'C:\\', false],
  ['darwin', '/Volumes/Mu\u0308ller/x', '/volumes/M\u00fcller', true],
  ['linux', '', '/', false],
] as const)('on %s, %s under %s: %s', (platform, file, folder, expected) => {
  expect(isUnderRoot(file, folder, platform)).toBe(expected)
})

it.each([
  ['Z:\\Scans\\1', 'z:/other', true],
  ['\\\\pacs\\Scans\\1', '//PACS/scans/2/../3', true],
  ['\\\\pacs\\scans\\1', '\\\\elsewhere\\scans\\1', false],
  ['\\\\pacs\\scans\\1', '\\\\?\\UNC\\elsewhere\\scans', false],
  ['C:\\x', '\\\\pacs\\c$\\x', false],
])('on Windows, %s and %s lie on one drive: %s', (one, other, expected) => {
  expect(driveKey(one, 'win32') === driveKey(other, 'win32')).toBe(expected)
})

it('grants what the user chose and nothing that links lead to', async () => {
  await grantPath(at('a'))
  expect(await isGrantedPath(at('a/x'))).toBe(true)
  expect(await isGrantedPath(at('a/new/file'))).toBe(true)
  expect(await isGrantedPath(at('link-to-a/x'))).toBe(true)
  for (const file of [at('a2/x'), at('a/out/x'), at('a/out/new'), `${at('a')}/../b/x`, `${at('a')}/out/../b/x`, '', ' ']) {
    await expect(assertPathGranted(file), file).rejects.toThrow('PATH_NOT_GRANTED')
  }
  await grantPath(at('b'))
  // For the system this path is the granted folder; read as a text, it is the folder above.
  expect(await isGrantedPath(`${at('b')}/down/..`)).toBe(false)
  clearGrantedPaths()
  // A file that the user chose himself is granted, also when he reached it through a link.
  await grantPath(at('a/out/x'))
  expect(await isGrantedPath(at('b/x'))).toBe(true)
  expect(await isGrantedPath(at('b/sub/y'))).toBe(false)
})

it('finds out quickly where a file would lie that does not exist', async () => {
  const deep = `${at('link-to-a')}${'/new'.repeat(900)}`
  const started = performance.now()
  const found = await Promise.all(Array.from({ length: 50 }, () => realPathOf(deep)))
  expect(new Set(found)).toEqual(new Set([`${at('a')}${'/new'.repeat(900)}`]))
  expect(performance.now() - started).toBeLessThan(3000)
})

it('keeps the newest grants, and a folder in place of what lies in it', async () => {
  await grantPath(at('a/x'), 2)
  await grantPath(at('b/x'), 2)
  await grantPath(at('b'), 2)
  expect(await isGrantedPath(at('a/x'))).toBe(true)
  await grantPath(at('a2'), 2)
  expect(await isGrantedPath(at('a/x'))).toBe(false)
  expect(await isGrantedPath(at('b/sub/y'))).toBe(true)
})

it('grants nothing that was still on its way when all grants were taken back', async () => {
  const granting = grantPath(at('a'))
  clearGrantedPaths()
  await granting
  expect(await isGrantedPath(at('a'))).toBe(false)
})

it('lets a window read its open source alone', async () => {
  await runInWindow(1, async () => {
    expect(await isPathAllowedForRead(at('a/x'))).toBe(false)
    setAllowedReadRoots([at('link-to-a')])
    expect(await isPathAllowedForRead(at('link-to-a/x'))).toBe(true)
    expect(await isPathAllowedForRead(at('a/out/x'))).toBe(false)
    expect(isOpenStudyRoot(at('link-to-a'))).toBe(true)
    setAllowlistForOpenSource(at('b/x'), 'file')
    expect([await isPathAllowedForRead(at('b/x')), await isPathAllowedForRead(at('b/sub/y'))]).toEqual([true, false])
    allowListedFiles([at('b/sub/y')])
    expect(await isPathAllowedForRead(at('b/sub/y'))).toBe(true)
    await expect(assertPathAllowedForRead(at('a/x'))).rejects.toThrow('PATH_NOT_GRANTED')
  })
  expect(await runInWindow(2, () => isPathAllowedForRead(at('b/x')))).toBe(false)
  expect(isOpenStudyRoot(at('b'))).toBe(true)
  expect(isOpenStudyRoot(at('b/sub'))).toBe(false)
})

it('keeps to the folder that was opened when its link is changed to lead elsewhere', async () => {
  setAllowedReadRoots([at('link-to-a')])
  expect(await isPathAllowedForRead(at('a/x'))).toBe(true)
  await rename(at('link-to-a'), at('aside'))
  await symlink(at('b'), at('link-to-a'), 'junction')
  expect(await isPathAllowedForRead(at('link-to-a/x'))).toBe(false)
})
