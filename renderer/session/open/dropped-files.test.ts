import { image, installHost, scans, sendPartial, settle } from '../../../tests/host-stub.ts'
import { beforeEach, expect, it, vi } from 'vitest'
import type { DropGrant } from '#shared/windows/window-records.ts'
import { openDroppedFiles, routeDroppedPaths } from './dropped-files.ts'
import { goHome } from './change-source.ts'
import { i18n } from '../../ui/index.ts'
import { followScan } from '../source/scan-session.ts'
import { windowMessages } from '../source/window-messages.ts'

beforeEach(() => {
  installHost()
  const stop = followScan()
  goHome()
  return stop
})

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

const notice = () => windowMessages.getState().notice?.(i18n.t)

it('opens nothing while something else is being opened', async () => {
  vexa.grantDroppedFiles = async () => [folder('/a')]
  await Promise.race([openDroppedFiles([new File([], 'a')]), settle()])
  expect([scans.map(({ path }) => path), notice()]).toEqual([['/a'], undefined])
  await openDroppedFiles([new File([], 'b')])
  expect([scans.length, notice()]).toEqual([1, i18n.t('scan.dropBusy')])
})

it('says when the host lets nothing of a drop through', async () => {
  vexa.grantDroppedFiles = async () => []
  await openDroppedFiles([new File([], 'passwd')])
  expect([scans.length, notice()]).toEqual([0, i18n.t('scan.dropDenied')])
})

it.each([
  ['folders', folder, 44],
  ['files of one folder, which is opened as a whole', file, undefined],
])('says how many of 300 %s were not opened', async (_, kind, left) => {
  // On a busy machine the files are still being listed when the host has found them all.
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000))
  const dropped = Array.from({ length: 300 }, (_, index) => `/exams/${index}`)
  vexa.grantDroppedFiles = async () => dropped.slice(0, 256).map(kind)
  const opening = openDroppedFiles(dropped.map((name) => new File([], name)))
  await settle()
  sendPartial([image('1'), image('2')])
  scans[0]!.answer()
  await opening
  expect(notice()).toEqual(left && i18n.t('scan.dropCut', { left, total: 300, most: 256 }))
})
