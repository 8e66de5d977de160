import { installHost } from './host-stub.ts'
import { beforeEach, expect, it } from 'vitest'
import type { DropGrant } from '#shared/window-records.ts'
import { routeDroppedPaths } from './dropped-files.ts'

beforeEach(() => installHost())

const folder = (path: string): DropGrant => ({ path, kind: 'directory' })
const file = (path: string): DropGrant => ({ path, kind: 'file' })

it.each([
  ['nothing', [], undefined],
  ['a folder', [folder('/a')], { action: 'folder', path: '/a' }],
  ['an archive in capitals', [file('/a/EXAM.ZIP')], { action: 'zip', path: '/a/EXAM.ZIP' }],
  ['a folder named like an archive', [folder('/a/b.zip')], { action: 'folder', path: '/a/b.zip' }],
  ['files of one folder', [file('/a/1'), file('/a/2'), file('/a/3')], { action: 'folder', path: '/a' }],
  ['files of two folders', [file('/a/1'), file('/b/2')], { action: 'file', path: '/a/1' }],
  ['a folder beside plain files', [file('/a/1'), folder('/a/b')], { action: 'folder', path: '/a/b' }],
  ['one folder written in two ways', [folder('C:\\Exam'), folder('c:/exam')], { action: 'folder', path: 'C:\\Exam' }],
  ['a folder and an archive', [folder('/a'), file('/b.zip')], { action: 'multi', items: [{ kind: 'folder', path: '/a' }, { kind: 'zip', path: '/b.zip' }] }],
])('%s', (_, drops, route) => {
  expect(routeDroppedPaths(drops)).toEqual(route)
})
