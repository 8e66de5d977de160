import { image, installHost, sendAdvancedWindowClosed, settle } from '../../../tests/host-stub.ts'
import { beforeEach, expect, it, vi } from 'vitest'
import { buildDicomIndex, type IndexSeries } from '#shared/studies/study-index.ts'
import type { OpenWindowReply } from '#shared/windows/window-records.ts'
import { rangeFromWindow, WHOLE_IMAGE } from '../../imaging/index.ts'
import { setOverlayPreference, type LoadedPresentation } from '../../viewer/index.ts'
import { advancedWindow, followAdvancedWindow, launchAdvancedWindow, leaveAdvancedWindow } from './launch-advanced-window.ts'
import { fillSlots, grid } from './grid.ts'
import { scanSession } from '../source/scan-session.ts'
import { initialScanState } from '../source/scan-state.ts'
import { clearMessages, windowMessages } from '../source/window-messages.ts'

const series = (uid: string): IndexSeries => ({ seriesInstanceUID: uid, modality: 'CT', instances: [image(uid)] })
const openedKind = () => advancedWindow.getState().session?.kind
const hasNotice = () => windowMessages.getState().notice !== null

/** The functions that answer the requests for a window, in the order of the requests. */
let replies: ((reply: OpenWindowReply) => void)[]
/** The files that the host has been asked to keep readable. */
let pinned: readonly string[]

beforeEach(() => {
  replies = []
  pinned = []
  const open = () => new Promise<OpenWindowReply>((resolve) => replies.push(resolve))
  installHost({
    openMprWindow: open,
    openVolume3dWindow: open,
    closeAdvancedWindow: vi.fn(async () => ({ ok: true }) as const),
    pinSeriesPaths: async (paths) => {
      pinned = paths
      return { ok: true }
    },
  })
  clearMessages()
  scanSession.setState({ ...initialScanState, index: buildDicomIndex([image('1'), image('2')]) }, true)
  leaveAdvancedWindow()
  return followAdvancedWindow()
})

/** The host forgets the files of a closed window before it says that the window has closed. */
function closeWindow(): void {
  pinned = []
  sendAdvancedWindowClosed()
}

async function launch(kind: 'mpr' | 'volume3d', uid: string): Promise<void> {
  launchAdvancedWindow(kind, series(uid))
  await settle()
}

async function reply(answer: OpenWindowReply): Promise<void> {
  replies.shift()!(answer)
  await settle()
}

it('pauses the cells once the window is open, and until it closes', async () => {
  fillSlots(['1', null, null, null])
  grid.getState().cells[0]!.state.setState({ sliceIndex: 57, voi: { wl: 40, ww: 80 } })
  await launch('mpr', '1')
  expect(openedKind()).toBeUndefined()
  await reply({ ok: true })
  expect(advancedWindow.getState().session).toMatchObject({
    kind: 'mpr', stackSnapshot: { seriesInstanceUID: '1', sliceIndex: 57, voi: { wl: 40, ww: 80 } },
  })
  expect(pinned).toEqual(['/exam/1/1'])
  closeWindow()
  expect(openedKind()).toBeUndefined()
})

it('tells the window the greys of the user, not those of a saved presentation that is on', async () => {
  const shown: LoadedPresentation = {
    ok: true, filePath: '/exam/PR', label: null, description: null, creator: null, references: [], voi: { windowCenter: 300, windowWidth: 1500 },
    flipHorizontal: false, rotation: 0, layers: [], graphics: [], displayedAreas: [], partial: false, truncated: false,
  }
  fillSlots(['2', null, null, null])
  const range = rangeFromWindow({ wl: 40, ww: 80 })
  const presentation = { ...WHOLE_IMAGE, rotation: 0, mirrored: false, inverted: false, range }
  grid.getState().cells[0]!.state.setState({ sliceIndex: 5, voi: { wl: 300, ww: 1500 }, saved: { matching: [shown], shown }, presentation })
  await launch('mpr', '2')
  await reply({ ok: true })
  expect(advancedWindow.getState().session?.stackSnapshot).toMatchObject({ voi: { wl: 40, ww: 80 }, suitsVolume: true })
})

it('tells a window of a series that the active cell does not show nothing of what that shows', async () => {
  fillSlots(['1', null, null, null])
  grid.getState().cells[0]!.state.setState({ sliceIndex: 57, voi: { wl: 40, ww: 80 } })
  await launch('mpr', '2')
  await reply({ ok: true })
  expect(advancedWindow.getState().session?.stackSnapshot).toBeUndefined()
})

it('says whose images the window shows, and names the patient for as long as the user wants that', async () => {
  const about = { patientName: 'DOE^JANE', patientId: '42', studyDate: '20260914', seriesDescription: 'Thorax' }
  scanSession.setState({ index: buildDicomIndex([image('1', 1, about)]) })
  const sent = vi.fn(async () => ({ ok: true }) as const)
  installHost({ ...vexa, openMprWindow: sent })
  await launch('mpr', '1')
  setOverlayPreference('patientOnViewportEnabled', true)
  setOverlayPreference('patientOnViewportEnabled', false)
  const unnamed = { title: '14/09/2026 · Thorax', onImage: [] }
  const named = { title: 'DOE JANE · 14/09/2026 · Thorax', onImage: ['DOE JANE - 14/09/2026 - Thorax', '42'] }
  expect(sent.mock.calls).toMatchObject([unnamed, named, unnamed].map((labels) => [{ seriesInstanceUID: '1', labels }]))
})

it('says so in the window while the study list highlights another patient', async () => {
  scanSession.setState({ index: buildDicomIndex([image('1', 1, { patientName: 'DOE^JANE', patientId: '42' }), image('2', 1, { patientName: 'ROE^ANN', patientId: '43' })]) })
  const sent = vi.fn(async () => ({ ok: true }) as const)
  installHost({ ...vexa, openMprWindow: sent })
  fillSlots(['1', null, null, null])
  await launch('mpr', '1')
  fillSlots(['2', null, null, null])
  fillSlots(['1', null, null, null])
  expect(sent.mock.calls).toMatchObject([[], ['Another patient'], []].map((onImage) => [{ seriesInstanceUID: '1', labels: { onImage } }]))
})

it('says which phase of a heart the window shows', async () => {
  const slice = (n: number) => image('heart', n, { imageOrientationPatient: [1, 0, 0, 0, 1, 0], imagePositionPatient: [0, 0, n % 5], temporalPositionIdentifier: n < 5 ? 1 : 2 })
  scanSession.setState({ index: buildDicomIndex(Array.from({ length: 10 }, (_, n) => slice(n))) })
  await launch('mpr', 'heart:phase:2')
  await reply({ ok: true })
  expect(advancedWindow.getState().session?.labels?.phase).toBe('Phase 2 / 2')
})

it('goes from one window to another: the notice of the old one neither wakes the cells nor takes the new files', async () => {
  await launch('mpr', '1')
  await reply({ ok: true })
  await launch('volume3d', '2')
  closeWindow()
  expect(openedKind()).toBe('mpr')
  await reply({ ok: true })
  expect([openedKind(), pinned]).toEqual(['volume3d', ['/exam/2/1']])
})

it.each([
  ['keeps the window before, with its files', false, 'mpr', ['/exam/1/1']],
  ['frees the cells when the window before has gone', true, undefined, []],
])('a refused launch %s', async (_, closes, kind, files) => {
  await launch('mpr', '1')
  await reply({ ok: true })
  await launch('volume3d', '2')
  if (closes) closeWindow()
  await reply({ ok: false, reason: 'bad_instance' })
  expect([openedKind(), pinned, hasNotice()]).toEqual([kind, files, true])
})

it('closes a window that opens after its study was left', async () => {
  await launch('mpr', '1')
  leaveAdvancedWindow()
  vi.mocked(vexa.closeAdvancedWindow).mockClear()
  await reply({ ok: true })
  expect(openedKind()).toBeUndefined()
  expect(vexa.closeAdvancedWindow).toHaveBeenCalledOnce()
})

it.each([false, true])('hands the window the rest of a series that was still being found, unless the user has just closed it: %s', async (isClosed) => {
  const found = (count: number) => buildDicomIndex(Array.from({ length: count }, (_, at) => image('1', at)))
  scanSession.setState({ scanStatus: 'scanning', index: found(1) })
  await launch('mpr', '1')
  await reply({ ok: true })
  scanSession.setState({ index: found(2) })
  await settle()
  expect(replies).toEqual([])
  scanSession.setState({ scanStatus: 'done' })
  await settle()
  if (isClosed) closeWindow()
  await reply(isClosed ? { ok: false, reason: 'closed' } : { ok: true })
  expect([advancedWindow.getState().session?.instances.length, hasNotice()]).toEqual([isClosed ? undefined : 2, false])
  // Somebody is still copying images into the folder.
  scanSession.setState({ index: found(3) })
  await settle()
  expect(replies).toHaveLength(isClosed ? 0 : 1)
})

it.each([
  ['turns out to have phases', [0, 1, 2], 0],
  ['has its phases numbered anew', [4, 5, 6, 8, 9, 10], 1],
])('hands the window the rest of the phase that it shows when the series %s', async (_, early, time) => {
  const found = (images: readonly number[]) => buildDicomIndex(images.map((at) =>
    image('1', at, { imagePositionPatient: [0, 0, at % 4], imageOrientationPatient: [1, 0, 0, 0, 1, 0], temporalPositionIdentifier: Math.floor(at / 4) })))
  const index = found(early)
  const [shown] = index.patients[0]!.studies[0]!.series
  scanSession.setState({ scanStatus: 'scanning', index })
  launchAdvancedWindow('mpr', shown!)
  await settle()
  await reply({ ok: true })
  scanSession.setState({ scanStatus: 'done', index: found([...Array(12).keys()]) })
  await settle()
  await reply({ ok: true })
  const { seriesInstanceUID, instances } = advancedWindow.getState().session!
  expect([seriesInstanceUID, ...instances.map(({ temporalPositionIdentifier }) => temporalPositionIdentifier)]).toEqual([shown!.seriesInstanceUID, time, time, time, time])
})
