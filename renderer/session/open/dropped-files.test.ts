import { answerLater, image, installHost, scans, sendPartial, settle } from '../../../tests/host-stub.ts'
import { beforeEach, expect, it, vi } from 'vitest'
import type { DropGrant } from '#shared/windows/window-records.ts'
import { openDroppedFiles, sourcesOfDrop } from './dropped-files.ts'
import { goHome } from './change-source.ts'
import { openFolderPath } from './open-sources.ts'
import { discardAndLeave, holdWork } from '../../leaving/index.ts'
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

it.each<[string, readonly DropGrant[], readonly string[]]>([
  ['nothing', [], []],
  ['a folder', [folder('/a')], ['folder /a']],
  ['an archive in capitals', [file('/a/EXAM.ZIP')], ['zip /a/EXAM.ZIP']],
  ['a folder named like an archive', [folder('/a/b.zip')], ['folder /a/b.zip']],
  ['files of one folder, which is opened as a whole', [file('/a/1'), file('/a/2'), file('/a/3')], ['folder /a']],
  ['files that lie on a stick in no folder', [file('E:\\1'), file('E:\\2')], ['folder E:\\']],
  ['files of two folders', [file('/a/1'), file('/a/2'), file('/b/2')], ['file /a/1', 'file /a/2', 'file /b/2']],
  ['a folder and an archive beside a plain file', [file('/a/1'), folder('/a/b'), file('/a/c.zip')], ['file /a/1', 'folder /a/b', 'zip /a/c.zip']],
  ['one folder written in two ways', [folder('C:\\Exam'), folder('c:/exam')], ['folder C:\\Exam']],
])('what opens of a drop: %s', (_, drops, sources) => {
  expect(sourcesOfDrop(drops).map(({ kind, path }) => `${kind} ${path}`)).toEqual(sources)
})

const notice = () => windowMessages.getState().notice?.(i18n.t)

it('leaves what the user has opened while the host was looking at a drop', async () => {
  const granted = answerLater<readonly DropGrant[]>()
  vexa.grantDroppedFiles = async () => [...(await granted.promise)]
  void openDroppedFiles([new File([], 'a')])
  void openFolderPath('/b')
  granted.answer([folder('/a')])
  await settle()
  expect(scans.map(({ path }) => path)).toEqual(['/b'])
})

it('leaves what the user has opened while the host was looking at the folder of a drop', async () => {
  const looked = answerLater<{ readonly ok: false }>()
  vexa.grantDroppedFiles = async () => [file('/a/1'), file('/a/2')]
  vexa.resolveDropPath = () => looked.promise
  void openDroppedFiles([new File([], '1'), new File([], '2')])
  await settle()
  void openFolderPath('/b')
  looked.answer({ ok: false })
  await settle()
  expect(scans.map(({ path }) => path)).toEqual(['/b'])
})

it('leaves what the user wants to open instead, also while he is still asked about his work', async () => {
  const granted = answerLater<readonly DropGrant[]>()
  vexa.grantDroppedFiles = async () => [...(await granted.promise)]
  void openDroppedFiles([new File([], 'a')])
  holdWork({ exports: 1 })
  void openFolderPath('/b')
  granted.answer([folder('/a')])
  await settle()
  discardAndLeave()
  await settle()
  holdWork({ exports: 0 })
  expect(scans.map(({ path }) => path)).toEqual(['/b'])
})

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

it.each([['that the host refuses', '/home/'], ['that is a whole drive', 'E:\\']])('opens two files of a folder %s by themselves', async (_, parent) => {
  vexa.grantDroppedFiles = async () => [file(`${parent}1`), file(`${parent}2`)]
  vexa.resolveDropPath = async (path) => (path === '/home' ? { ok: false } : { ok: true, path, kind: 'directory' })
  void openDroppedFiles([new File([], '1'), new File([], '2')])
  await settle()
  expect(scans.map(({ path }) => path)).toEqual([`${parent}1,${parent}2`])
})

it.each([
  ['300 folders, of which the host lets 256 through', folder, 300, 256, i18n.t('scan.dropCut', { left: 44, total: 300, most: 256 })],
  ['300 files of one folder, which is opened as a whole', file, 300, 256, undefined],
  ['3 folders, of which one belongs to the system', folder, 3, 2, i18n.t('scan.dropRefused', { left: 1, total: 3 })],
  ['3 folders', folder, 3, 3, undefined],
])('says how many were not opened: %s', async (_, kind, count, granted, message) => {
  // On a busy machine the files are still being listed when the host has found them all.
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000))
  const dropped = Array.from({ length: count }, (_, index) => `/exams/${index}`)
  vexa.grantDroppedFiles = async () => dropped.slice(0, granted).map(kind)
  // The companion that a Mac adds is not missed.
  const opening = openDroppedFiles([...dropped, '._0'].map((name) => new File([], name)))
  await settle()
  sendPartial([image('1'), image('2')])
  scans[0]!.answer()
  await opening
  expect(notice()).toEqual(message)
})
