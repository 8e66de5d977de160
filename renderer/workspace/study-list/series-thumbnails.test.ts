import { answerLater, image, installHost, scans, sendPartial, settle } from '../../../tests/host-stub.ts'
import { beforeEach, expect, it, vi } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { thumbnailOf } from '../../imaging/index.ts'
import { goHome } from '../../session/open/change-source.ts'
import { openCdMount, openFolderPath } from '../../session/open/open-sources.ts'
import { followScan, scanSession, scanSessionApi } from '../../session/source/scan-session.ts'
import { followThumbnails, thumbnails, thumbnailTarget, wantThumbnail } from './series-thumbnails.ts'

vi.mock(import('../../imaging/index.ts'), async (load) => ({ ...(await load()), thumbnailOf: vi.fn() }))

const made = vi.mocked(thumbnailOf)
const picture = {} as ImageData
const madeOf = () => made.mock.calls.map(([{ filePath }]) => filePath)

function targetsOf(instances: Iterable<InstanceRecord>) {
  const studies = buildDicomIndex(instances).patients.flatMap((patient) => patient.studies)
  return studies.flatMap((study) => study.series.map((series) => thumbnailTarget(series, study)))
}
const wantAll = () => targetsOf(scanSessionApi.instances()).map((target) => wantThumbnail(target!))

let readyOnDisc: (file: { filePath: string }) => void

beforeEach(() => {
  made.mockReset().mockResolvedValue(picture)
  installHost({
    onThumbnailSourceReady: (callback) => {
      readyOnDisc = callback
      return () => {}
    },
    registerThumbnailTargets: async () => ({ ok: true }),
    scanCdMount: () => new Promise(() => {}),
  })
  const stops = [followScan(), followThumbnails()]
  goHome()
  return () => stops.forEach((stop) => stop())
})

async function openWith(...instances: readonly InstanceRecord[]): Promise<void> {
  void openFolderPath('/exam')
  await settle()
  sendPartial(instances)
}

it.each([
  ['the middle of a series', [1, 2, 3, 4].map((n) => image('s', n, { instanceNumber: n })), '2', 0],
  ['the middle frame', [image('s', 1, { numberOfFrames: 9 })], '1', 4],
  ['no picture of a document', [image('s', 1, { kind: 'document' })], undefined, undefined],
  ['no picture of a huge image', [image('s', 1, { rows: 50_000, columns: 50_000 })], undefined, undefined],
])('chooses %s', (_, instances, file, frame) => {
  const [target] = targetsOf(instances)
  expect(target?.instance.filePath.split('/').at(-1)).toBe(file)
  expect(target?.frame).toBe(frame)
})

it('gives all phases the picture of the first', () => {
  const slices = Array.from({ length: 12 }, (_, at) =>
    image('s', at, {
      instanceNumber: at,
      triggerTime: Math.floor(at / 4) * 40,
      imagePositionPatient: [0, 0, at % 4],
      imageOrientationPatient: [1, 0, 0, 0, 1, 0],
    }),
  )
  const targets = targetsOf(slices)
  expect(targets).toHaveLength(3)
  expect(new Set(targets.map((target) => `${target?.key} ${target?.instance.filePath}`))).toEqual(new Set(['s /exam/s/1']))
})

it.each(['noteFirstImage', 'noteNoImage'] as const)('waits until the first image is on screen or given up, and makes no more than is in view: %s', async (note) => {
  await openWith(image('a'), image('b'), image('c'))
  const [, , giveUp] = wantAll()
  expect(made).not.toHaveBeenCalled()
  const { promise, answer } = answerLater<ImageData>()
  made.mockReturnValueOnce(promise).mockReturnValueOnce(promise)
  scanSessionApi[note]()
  expect(madeOf()).toEqual(['/exam/a/1', '/exam/b/1'])
  giveUp!()
  answer(picture)
  await settle()
  expect(made).toHaveBeenCalledTimes(2)
  expect([...thumbnails.getState().keys()]).toEqual(['a', 'b'])
})

it('takes no answer for an earlier source, and a failure only for this one', async () => {
  await openWith(image('a'))
  const { promise, answer } = answerLater<ImageData>()
  made.mockReturnValueOnce(promise)
  wantAll()
  scanSessionApi.noteFirstImage()
  await openWith(image('a'))
  made.mockRejectedValueOnce(new Error('broken'))
  wantAll()
  scanSessionApi.noteFirstImage()
  await settle()
  answer(picture)
  await settle()
  expect(thumbnails.getState().get('a')?.picture).toBeNull()
})

it('shows the middle of a series that has grown once the scan has ended', async () => {
  await openWith(image('a', 1, { instanceNumber: 1 }))
  const giveUp = wantAll()
  scanSessionApi.noteFirstImage()
  await settle()
  sendPartial([2, 3].map((n) => image('a', n, { instanceNumber: n })), { isDelta: true })
  giveUp[0]!()
  wantAll()
  await settle()
  expect(madeOf()).toEqual(['/exam/a/1'])
  scans.at(-1)!.answer()
  await settle()
  expect(madeOf()).toEqual(['/exam/a/1', '/exam/a/2'])
})

it('adds no reads of its own while a disc is being read', async () => {
  void openCdMount('/disc')
  await settle()
  sendPartial([image('a'), image('b')])
  wantAll()
  scanSessionApi.noteFirstImage()
  expect(scanSession.getState().scanSource).toBe('cd')
  expect(made).not.toHaveBeenCalled()
  readyOnDisc({ filePath: '/exam/b/1' })
  expect(madeOf()).toEqual(['/exam/b/1'])
  scanSessionApi.stop()
  expect(madeOf()).toEqual(['/exam/b/1', '/exam/a/1'])
})

it('makes none, and asks the host for no files, while scripts have switched them off', async () => {
  const registerThumbnailTargets = vi.spyOn(vexa, 'registerThumbnailTargets')
  localStorage.setItem('orvelle.e2eDisableThumbnails', '1')
  const openDisc = async () => {
    const stop = followThumbnails()
    void openCdMount('/disc')
    await settle()
    sendPartial([image('a')])
    wantAll()
    scanSessionApi.noteFirstImage()
    scanSessionApi.stop()
    await new Promise((resolve) => setTimeout(resolve, 250))
    stop()
    return [made.mock.calls.length > 0, registerThumbnailTargets.mock.calls.length > 0]
  }
  // The switch counts only beside that for all diagnostics.
  expect(await openDisc()).toEqual([true, true])
  made.mockClear()
  registerThumbnailTargets.mockClear()
  localStorage.setItem('orvelle.e2eDiagnostics', '1')
  expect(await openDisc()).toEqual([false, false])
  localStorage.clear()
})
