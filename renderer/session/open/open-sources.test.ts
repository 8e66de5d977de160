import { answerLater, image, installHost, returnToWindow, scans, sendPartial, settle, type HostReplies } from '../../../tests/host-stub.ts'
import { beforeEach, expect, it, vi } from 'vitest'
import type { LibraryEntry, ListedLibraryEntry, ZipExtractionResult } from '#shared/studies/library-records.ts'
import type { CdOpenResult } from '#shared/studies/scan-records.ts'
import { allAnnotations, exchangeAnnotations, imageIdsOfInstance, showDrawingsOn, type Annotation } from '../../imaging/index.ts'
import { discardAndLeave, holdWork } from '../../leaving/index.ts'
import { calibrations } from '../../tools/index.ts'
import { i18n } from '../../ui/index.ts'
import { cancelOpen, goHome } from './change-source.ts'
import { libraryEntries, toggleFavourite } from './library-entries.ts'
import { openFromLibrary } from './open-from-library.ts'
import { openCdMount, openDicomFilePath, openFolderPath, openMultipleSources, openZipPath } from './open-sources.ts'
import { pickCd, pickFolder } from './pick-source.ts'
import { followScan, scanSession } from '../source/scan-session.ts'
import { isBusy } from '../source/scan-state.ts'
import { followAutofill } from '../cells/viewport-autofill.ts'
import { activeSeriesUID, grid } from '../cells/grid.ts'
import { windowMessages, type LocalText } from '../source/window-messages.ts'

const status = () => scanSession.getState().scanStatus
const patients = () => scanSession.getState().index?.patients.map(({ patientKey }) => patientKey)
const shownMessages = () => {
  const { error, notice, strip } = windowMessages.getState()
  return { error: error?.(i18n.t), notice: notice?.(i18n.t), strip: strip?.(i18n.t) }
}
const said = (change: object) => ({ error: undefined, notice: undefined, strip: undefined, ...change })

beforeEach(() => {
  installHost()
  const stops = [followScan(), followAutofill()]
  goHome()
  return () => stops.forEach((stop) => stop())
})

it('stays with the first series that a scan finds', async () => {
  void openFolderPath('/exam')
  await settle()
  sendPartial([image('2')])
  sendPartial([image('1', 1), image('1', 2)], { isDelta: true })
  scans[0]!.answer()
  await settle()
  expect([status(), activeSeriesUID(grid.getState())]).toEqual(['done', '2'])
})

it('hears nothing of an earlier source once another opens', async () => {
  void openFolderPath('/old')
  await settle()
  sendPartial([image('1', 1, { patientId: 'old' })])
  const cancelled = answerLater<void>()
  vexa.cancelScan = () => cancelled.promise

  void openFolderPath('/new')
  sendPartial([image('1', 2, { patientId: 'old' })], { isDelta: true })
  expect([patients(), activeSeriesUID(grid.getState())]).toEqual([undefined, null])
  cancelled.answer()
  await settle()
  scans[0]!.answer()
  sendPartial([image('1', 1, { patientId: 'new' })])
  await settle()
  expect([status(), patients()]).toEqual(['scanning', ['new']])
})

it('leaves nothing of a source to the next one, though its images have the same names', async () => {
  // The toolkit tests whether an element is one of these, and Node has no such class.
  vi.stubGlobal('HTMLDivElement', EventTarget)
  const exam = image('1')
  void openFolderPath('/exam')
  const [before] = imageIdsOfInstance(exam)
  const drawing = { annotationUID: 'line', metadata: { toolName: 'Length', referencedImageId: before }, data: {} } as unknown as Annotation
  const hide = showDrawingsOn(before!)
  exchangeAnnotations([], [drawing])
  calibrations.setState({ awaited: { seriesUID: '1', holds: () => true } })
  expect(allAnnotations()).toEqual([drawing])
  void openFolderPath('/exam')
  hide()
  expect(imageIdsOfInstance(exam)).not.toEqual([before])
  expect([allAnnotations(), calibrations.getState()]).toEqual([[], calibrations.getInitialState()])
})

it.each([
  ['with what was found', [image('1')], 'done'],
  ['at the start when nothing was found', [], 'idle'],
])('a cancelled scan ends %s', async (_, found, expected) => {
  void openFolderPath('/exam')
  await settle()
  if (found.length > 0) sendPartial(found)
  cancelOpen()
  scans[0]!.refuse('SCAN_CANCELLED')
  await settle()
  expect([status(), isBusy(scanSession.getState()), shownMessages()]).toEqual([expected, false, said({})])
  expect(scanSession.getState().isCutShort).toBe(expected === 'done')
})

it('counts what a cancelled scan has found, and records it in the history', async () => {
  const record = vi.fn(async () => ({}) as LibraryEntry)
  installHost({ library: { record } })
  void openFolderPath('/exam')
  await settle()
  sendPartial([image('1')], { dicomFiles: 900, displayableFiles: 900 })
  cancelOpen()
  expect(scanSession.getState().scan).toMatchObject({ dicomFiles: 1, displayableFiles: 1 })
  expect(record).toHaveBeenCalledExactlyOnceWith({ sourceType: 'folder', sourcePath: '/exam' })
})

it('reads on after a directory was listed, until the host is done', async () => {
  void openFolderPath('/disc')
  await settle()
  sendPartial([image('1')], { phase: 'bootstrap' })
  // The page may have been busy with the list for so long that the first headers are there.
  sendPartial([image('1')], { isDelta: true })
  scans[0]!.answer()
  await settle()
  expect([status(), isBusy(scanSession.getState())]).toEqual(['done', true])
  sendPartial([image('1')], { phase: 'complete', isDelta: true })
  expect(isBusy(scanSession.getState())).toBe(false)
})

it('does not wait for headers that have all been read', async () => {
  void openFolderPath('/disc')
  await settle()
  sendPartial([image('1')], { phase: 'bootstrap' })
  sendPartial([], { phase: 'complete', isDelta: true })
  scans[0]!.answer({ warnings: ['Indexed 1 file(s) via DICOMDIR (DICOMDIR).'] })
  await settle()
  expect(isBusy(scanSession.getState())).toBe(false)
})

const refusedDisc = (code: 'CD_IN_USE' | 'NO_DICOM' | 'CANCELED') => async (): Promise<CdOpenResult> => ({ ok: false, code })

const refusals: readonly [string, () => Promise<void>, HostReplies, string, LocalText?][] = [
  ['a folder on a disc that another window reads', () => openFolderPath('/disc'), { prepareDroppedCdMount: refusedDisc('CD_IN_USE') }, 'error', (t) => t('cd.errors.CD_IN_USE')],
  ['the directory file of such a disc', () => openDicomFilePath('/disc/DICOMDIR'), { prepareDroppedCdMount: refusedDisc('CD_IN_USE') }, 'error', (t) => t('cd.errors.CD_IN_USE')],
  ['a disc without images', () => openCdMount('/disc'), { scanCdMount: refusedDisc('NO_DICOM') }, 'error', (t) => t('cd.errors.NO_DICOM')],
  ['a disc that was cancelled', () => openCdMount('/disc'), { scanCdMount: refusedDisc('CANCELED') }, 'idle'],
  ['an archive that is too large', () => openZipPath('/a.zip'), { library: { extractZipForOpen: async () => ({ ok: false, code: 'zipTooLarge' }) } }, 'error', (t) => t('scan.zipTooLarge')],
  ['a study before it that cannot be cleared away', () => openFolderPath('/exam'), { closeAdvancedWindow: () => { throw new Error() } }, 'error', (t) => t('scan.folderError')],
  ['no disc in the drive', pickCd, { pickCdMount: refusedDisc('CANCELED') }, 'idle'],
  ['a chosen disc that another window reads', pickCd, { pickCdMount: refusedDisc('CD_IN_USE') }, 'idle', (t) => t('cd.errors.CD_IN_USE')],
]

it.each(refusals)('%s leaves a state from which everything works', async (_, open, replies, expected, message) => {
  vi.spyOn(console, 'error').mockReturnValue()
  installHost(replies)
  await open()
  expect([status(), isBusy(scanSession.getState())]).toEqual([expected, false])
  expect(shownMessages()).toEqual(said({ error: message?.(i18n.t) }))
})

it('opens only the disc when one is among several sources, and says so once the user lets the study before go', async () => {
  installHost({
    prepareDroppedCdMount: async (path) => (path === '/disc/a' ? { ok: true, mountPath: '/disc' } : { ok: false, code: 'NO_DISC' }),
    scanCdMount: () => new Promise(() => {}),
  })
  holdWork({ exports: 1 })
  void openMultipleSources([{ kind: 'file', path: '/b' }, { kind: 'folder', path: '/disc/a' }])
  await settle()
  expect(shownMessages()).toEqual(said({}))
  discardAndLeave()
  holdWork({ exports: 0 })
  await settle()
  expect(scanSession.getState()).toMatchObject({ scanSource: 'cd', openedPath: '/disc' })
  expect(shownMessages()).toEqual(said({ notice: i18n.t('scan.dropDiscOnly') }))
})

it('opens the whole disc whose directory file the user has chosen', async () => {
  installHost({ prepareDroppedCdMount: async () => ({ ok: true, mountPath: 'D:\\' }), scanCdMount: () => new Promise(() => {}) })
  void openDicomFilePath('D:\\DICOMDIR')
  await settle()
  expect(scanSession.getState()).toMatchObject({ scanSource: 'cd', openedPath: 'D:\\' })
})

it.each([['a folder', openFolderPath], ['an archive', openZipPath], ['a file', openDicomFilePath]])('records %s in which there was nothing to see', async (_, open) => {
  const record = vi.fn(async () => ({}) as LibraryEntry)
  installHost({ library: { record, extractZipForOpen: async (path) => ({ ok: true, scanRoot: path, entry: {} as LibraryEntry }) } })
  void open('/empty')
  await settle()
  scans[0]!.answer({ dicomFiles: 0 })
  await settle()
  expect(record).toHaveBeenCalledOnce()
})

it('records what was opened together, but not the files that turned out to be no images', async () => {
  const record = vi.fn(async () => ({}) as LibraryEntry)
  installHost({ library: { record } })
  const stop = followScan()
  const opening = openMultipleSources([{ kind: 'folder', path: '/exam' }, { kind: 'file', path: '/exam/1/1' }, { kind: 'file', path: '/exam/README' }])
  await settle()
  sendPartial([image('1')], { phase: 'complete' })
  scans[0]!.answer()
  await opening
  await settle()
  expect(record.mock.calls).toEqual([[{ sourceType: 'folder', sourcePath: '/exam' }], [{ sourceType: 'file', sourcePath: '/exam/1/1' }]])
  stop()
})

it('does not scan an archive that was unpacked for an earlier open', async () => {
  const unpacked = answerLater<ZipExtractionResult>()
  installHost({ library: { extractZipForOpen: () => unpacked.promise } })
  void openZipPath('/a.zip')
  void openFolderPath('/b')
  unpacked.answer({ ok: true, scanRoot: '/unpacked', entry: {} as LibraryEntry })
  await settle()
  expect(scans.map(({ path }) => path)).toEqual(['/b'])
})

it('counts the archives while it unpacks them', async () => {
  const unpacked = [answerLater<ZipExtractionResult>(), answerLater<ZipExtractionResult>()]
  installHost({ library: { extractZipForOpen: (path) => unpacked[Number(path)]!.promise } })
  void openMultipleSources([{ kind: 'folder', path: '/exam' }, { kind: 'zip', path: '0' }, { kind: 'zip', path: '1' }])
  for (const [done, archive] of unpacked.entries()) {
    await settle()
    expect(scanSession.getState().unpacking).toEqual({ done, total: 2 })
    archive.answer({ ok: true, scanRoot: '/unpacked', entry: {} as LibraryEntry })
  }
  await settle()
  expect([scanSession.getState().unpacking, scans.length]).toEqual([null, 1])
})

it('names the one of several sources that could not be opened', async () => {
  installHost({ library: { extractZipForOpen: async (path) => (path === '/damaged.zip' ? { ok: false, code: 'zipExtractFailed' } : { ok: true, scanRoot: '/unpacked', entry: {} as LibraryEntry }) } })
  const failure = () => [scanSession.getState().openedPath, shownMessages().error]
  void openMultipleSources([{ kind: 'folder', path: '/exam' }, { kind: 'zip', path: '/damaged.zip' }])
  await settle()
  expect(failure()).toEqual(['/damaged.zip', `damaged.zip: ${i18n.t('scan.zipError')}`])
  void openMultipleSources([{ kind: 'zip', path: '/whole.zip' }, { kind: 'folder', path: '/exam' }, { kind: 'folder', path: '/exam of others' }])
  await settle()
  scans[0]!.refuse("EACCES: permission denied, opendir '/exam of others'")
  await settle()
  expect(failure()).toEqual(['/exam of others', `exam of others: ${i18n.t('scan.folderError')}`])
})

it('says what is missing of the archives whose rest is open', async () => {
  const entry = {} as LibraryEntry
  const lost = { count: 7, names: ['IM1', 'IM2'] }
  installHost({ library: { extractZipForOpen: async (path) => ({ ok: true, scanRoot: path, entry, ...(path !== '/whole' && { lost }) }) } })
  void openMultipleSources(['/a', '/whole', '/b'].map((path) => ({ kind: 'zip', path })))
  await settle()
  scans[0]!.answer()
  await settle()
  expect(shownMessages()).toEqual(said({ strip: i18n.t('scan.zipIncomplete', { count: 14, names: 'IM1, IM2, IM1, IM2 …' }) }))
})

it.each([
  ['too much in it', [], { dicomFiles: 0, refusals: [{ filePath: '/exam/1/1', reason: 'tooLarge' }] }, { notice: 'viewer:viewport.fileTooLarge' }],
  ['nothing to show', [image('1', 1, { modality: 'RTSTRUCT', hasPixelData: false })], { displayableFiles: 0 }, { notice: 'scan.fileNotViewable' }],
  ['a document', [image('1', 1, { kind: 'document', hasPixelData: false })], { displayableFiles: 0 }, {}],
  ['no image of its own', [image('1')], { warnings: ['singleFileSeriesFallback'] }, { strip: 'scan.fileSeriesFallback' }],
] as const)('a file with %s says so', async (_, found, result, message) => {
  void openDicomFilePath('/exam/1/1')
  await settle()
  sendPartial(found, { phase: 'complete' })
  scans[0]!.answer(result)
  await settle()
  const texts = Object.entries(message).map(([place, key]) => [place, i18n.t(key, { modality: 'RTSTRUCT' })])
  expect(shownMessages()).toEqual(said(Object.fromEntries(texts)))
})

it('names a file that cannot be listed, and says why', async () => {
  void openDicomFilePath('/exam/1/IM1')
  await settle()
  scans[0]!.answer({ dicomFiles: 0, refusals: [{ filePath: '/exam/1/IM1', reason: 'unidentified' }] })
  await settle()
  expect(shownMessages()).toEqual(said({ notice: 'IM1 does not say which study or series it belongs to.' }))
})

it('keeps the open study when an entry of the history is gone', async () => {
  void openFolderPath('/exam')
  await settle()
  const { epoch } = scanSession.getState()
  const gone = { id: '1', sourceType: 'cd', sourcePath: '/disc', available: false, reason: 'cdMissing' } as ListedLibraryEntry
  installHost({ library: { list: async () => [gone] } })
  // The list says that the disc is there, but it has been taken out since.
  await openFromLibrary({ ...gone, available: true, reason: undefined })
  expect(scanSession.getState().epoch).toBe(epoch)
  expect(shownMessages()).toEqual(said({ notice: i18n.t('library.errors.cdMissing') }))

  // The list says that the disc is gone, but it has been put in since.
  const back = { ...gone, available: true }
  installHost({
    library: { list: async () => [back], resolveScanRoot: async () => ({ ok: true, scanRoot: '/disc', entry: back }) },
    scanCdMount: async () => ({ ok: false, code: 'NO_DISC' }),
  })
  void openFromLibrary(gone)
  await settle()
  expect(scanSession.getState().openedPath).toBe('/disc')
})

it('opens the entry of the history that was clicked last, though the check of the first is still under way', async () => {
  const [first, second] = ['/first', '/second'].map((sourcePath) => ({ id: sourcePath, sourceType: 'folder', sourcePath, available: true }) as ListedLibraryEntry)
  const listed = answerLater<ListedLibraryEntry[]>()
  const resolveScanRoot = async (id: string) => ({ ok: true, scanRoot: id, entry: { ...first!, id, sourcePath: id } }) as const
  installHost({ library: { list: () => listed.promise, resolveScanRoot } })
  void openFromLibrary(first!)
  void openFromLibrary(second!)
  listed.answer([first!, second!])
  await settle()
  expect([scans.map(({ path }) => path), scanSession.getState().openedPath]).toEqual([['/second'], '/second'])
})

it('blames the number of favourites only for an entry that is still there', async () => {
  const entry = { id: '1', sourceType: 'folder', sourcePath: '/exam', available: true } as ListedLibraryEntry
  const refuse = async (list: ListedLibraryEntry[]) => {
    installHost({ library: { list: async () => list, toggleFavourite: async () => ({ ok: false, code: 'FAVOURITE_LIMIT' }) } })
    await toggleFavourite(entry)
    return libraryEntries.getState().favouriteLimitReached
  }
  expect([await refuse([entry]), await refuse([])]).toEqual([true, false])
})

it('keeps what was opened when the history cannot be written', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  installHost({ library: { record: () => Promise.reject(new Error('disk full')) } })
  void openFolderPath('/exam')
  await settle()
  scans[0]!.answer()
  await settle()
  expect([status(), shownMessages()]).toEqual(['done', said({})])
  expect(warn).toHaveBeenCalledOnce()
  warn.mockRestore()
})

it('shows one dialog to somebody who presses again before it has appeared', async () => {
  const picked = answerLater<{ canceled: true }>()
  const openFolder = vi.fn(() => picked.promise)
  installHost({ openFolder })
  void pickFolder()
  void pickFolder()
  expect(openFolder).toHaveBeenCalledOnce()
  picked.answer({ canceled: true })
  await settle()
  void pickFolder()
  expect(openFolder).toHaveBeenCalledTimes(2)
})

it('shows the dialog anew to somebody who has clicked the window, which may cover it', async () => {
  const answers = [answerLater<{ canceled: true }>(), answerLater<{ canceled: true }>()]
  const openFolder = vi.fn(() => answers[openFolder.mock.calls.length - 1]!.promise)
  installHost({ openFolder })
  void pickFolder()
  returnToWindow()
  void pickFolder()
  expect(openFolder).toHaveBeenCalledTimes(2)
  // The host has closed the first one.
  answers[0]!.answer({ canceled: true })
  await settle()
  void pickFolder()
  expect(openFolder).toHaveBeenCalledTimes(2)
  answers[1]!.answer({ canceled: true })
  await settle()
})
