import { image, installHost, scans, sendPartial, settle } from '../../../tests/host-stub.ts'
import { describe, expect, it } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import type { ImageId } from '../../imaging/index.ts'
import { NOTHING_DRAWN } from '../../lesions/index.ts'
import { idsOf, stackFramesOf, type Cell } from '../../viewer/index.ts'
import { openFolderPath } from '../open/open-sources.ts'
import { followScan } from '../source/scan-session.ts'
import { changeSlotSeries, selectSeries } from './change-series.ts'
import { applyLayoutPreset, fillSlots, grid, setActiveSlot, visibleCells } from './grid.ts'
import { filledSlots, followAutofill, type AutofillSource } from './viewport-autofill.ts'

function images(seriesInstanceUID: string, count: number, more: Partial<InstanceRecord> = {}): InstanceRecord[] {
  return Array.from({ length: count }, (_, n) => ({
    filePath: `/exam/${seriesInstanceUID}/${n}`,
    studyInstanceUID: 'study',
    seriesInstanceUID,
    seriesNumber: Number(seriesInstanceUID),
    sopInstanceUID: `${seriesInstanceUID}.${n}`,
    modality: 'CT',
    hasPixelData: true,
    ...more,
  }))
}

const scout = images('1', 2, { imageType: ['ORIGINAL', 'PRIMARY', 'LOCALIZER'] })
const index = buildDicomIndex([...scout, ...images('2', 3), ...images('3', 9), ...images('4', 3), ...images('5', 1, { kind: 'document', hasPixelData: false })])
const done: AutofillSource = { index, isBusy: false }
const scanning: AutofillSource = { index, isBusy: true }
const none = null
const folderOf = (patient: Partial<InstanceRecord>, other: Partial<InstanceRecord>) => buildDicomIndex([
  ...images('7', 9, { ...other, studyInstanceUID: 'other' }), ...images('6', 5, { ...patient, studyInstanceUID: 'older', studyDate: '2001' }),
  ...images('8', 2, patient), ...images('9', 3, patient),
])
const ofTwoPatients = folderOf({ patientId: '1' }, { patientId: '2' })
const withoutIds = folderOf({ patientName: 'Anonymous' }, { patientName: 'Anonymous' })
const withoutPixels = buildDicomIndex([...images('1', 3, { numberOfFrames: 50, hasPixelData: false }), ...images('2', 1)])

describe('filledSlots', () => {
  it.each([
    ['the largest series comes first', '1x1', [none, none, none, none], done, ['3', none, none, none]],
    ['a scan fills one cell only', '2x2', [none, none, none, none], scanning, ['3', none, none, none]],
    ['a scan does not replace its first view', '1x1', ['2', none, none, none], scanning, ['2', none, none, none]],
    ['the end of a scan does not replace it either', '1x1', ['2', none, none, none], done, ['2', none, none, none]],
    ['the other cells stay with the patient, and first with the study', '2x2', ['9', none, none, none], { index: ofTwoPatients, isBusy: false }, ['9', '8', '6', none]],
    ['a patient whom the user has put beside another brings no more', '2x2', ['7', '9', none, none], { index: ofTwoPatients, isBusy: false }, ['7', '9', none, none]],
    ['without an ID, another study may be of somebody else', '2x2', ['9', none, none, none], { index: withoutIds, isBusy: false }, ['9', '8', none, none]],
    ['series without pixels get no cell', '2x1', [none, none, none, none], { index: withoutPixels, isBusy: false }, ['2', none, none, none]],
    ['a scout waits for something better', '1x1', [none, none, none, none], { index: buildDicomIndex(scout), isBusy: true }, [none, none, none, none]],
    ['a scout is shown when there is nothing else', '1x1', [none, none, none, none], { index: buildDicomIndex(scout), isBusy: false }, ['1', none, none, none]],
    ['the other cells take the next series in order', '2x2', ['2', none, none, none], done, ['2', '1', '3', '4']],
    ['what the user chose stays, documents too', '2x1', ['4', '5', none, none], done, ['4', '5', none, none]],
    ['hidden cells are left alone', '2x1', ['2', none, '1', none], done, ['2', '1', '1', none]],
    ['cells stay empty when nothing is left', '2x2', ['1', none, none, none], { index: buildDicomIndex(images('1', 1)), isBusy: false }, ['1', none, none, none]],
    ['a chosen file brings its series', '1x1', [none, none, none, none], { ...scanning, openedFile: '\\EXAM\\4\\1' }, ['4', none, none, none]],
    ['a chosen document too', '1x1', [none, none, none, none], { ...scanning, openedFile: '/exam/5/0' }, ['5', none, none, none]],
  ] as const)('%s', (_, layoutPreset, series, source, expected) => {
    expect(filledSlots({ layoutPreset, slotOrder: [0, 1, 2, 3], series, activeSlot: 0 }, source)).toEqual(expected)
  })
})

it('shows nobody beside a patient but whom the user has put there, whatever the layouts before', async () => {
  installHost()
  const stops = [followScan(), followAutofill()]
  void openFolderPath('/exam')
  await settle()
  const found = ['a1', 'a2', 'b1', 'b2', 'b3'].map((uid) => image(uid, 1, { patientId: uid[0], studyInstanceUID: uid[0] }))
  sendPartial(found, { phase: 'complete' })
  scans[0]!.answer()
  await settle()
  const shown = () => visibleCells().map(({ seriesUID }) => seriesUID)
  applyLayoutPreset('2x1')
  expect(shown()).toEqual(['a1', 'a2'])
  applyLayoutPreset('1x1')
  selectSeries('b1')
  applyLayoutPreset('2x1')
  expect(shown()).toEqual(['b1', 'b2'])
  changeSlotSeries(1, 'a1')
  applyLayoutPreset('1x1')
  selectSeries('b3')
  applyLayoutPreset('1x3')
  expect(shown()).toEqual(['b3', 'a1', 'b1'])
  setActiveSlot(1)
  applyLayoutPreset('1x1')
  expect(shown()).toEqual(['a1'])
  selectSeries('a2')
  applyLayoutPreset('1x3')
  expect(shown()).toEqual(['b3', 'a2', 'b1'])
  stops.forEach((stop) => stop())
})

describe('a series that turns out to have phases', () => {
  const slice = (time: number, z: number) =>
    image('heart', time * 10 + z, { temporalPositionIdentifier: time, imagePositionPatient: [0, 0, z], imageOrientationPatient: [1, 0, 0, 0, 1, 0] })
  const phase = (time: number) => [slice(time, 0), slice(time, 1)]
  const draw = ({ lesions }: Cell) =>
    lesions.setState(({ lesions: [lesion] }) => ({ lesions: [{ ...lesion!, drawing: { ...NOTHING_DRAWN, marks: {} } }] }))

  it.each<[string, (cell: Cell, images: readonly ImageId[]) => void, shown: string, slice?: number]>([
    ['begins with the first one, whichever was read first', () => {}, 'heart:phase:1'],
    ['goes on with the slice to which the user has scrolled', ({ state, loader }, [, imageId]) => {
      loader.stay()
      state.setState({ imageId: imageId! })
    }, 'heart:phase:2', 1],
    ['goes on with the image on which the user has drawn', ({ loader }, [imageId]) => void loader.showImage(imageId!), 'heart:phase:2', 0],
    ['keeps a lesion that the user has drawn', draw, 'heart:phase:2', 0],
  ])('%s', async (_, use, uid, at = -1) => {
    installHost()
    const stops = [followScan(), followAutofill()]
    void openFolderPath('/exam')
    await settle()
    sendPartial(phase(2))
    const [before] = grid.getState().cells
    const images = idsOf(stackFramesOf(before!.listed.getState().series.instances))
    before!.state.setState({ imageId: images[0]! })
    use(before!, images)
    const { drawing } = before!.lesions.getState().lesions[0]!
    for (const time of [3, 1]) sendPartial(phase(time), { isDelta: true })
    const [cell] = grid.getState().cells
    expect([cell!.seriesUID, cell!.loader.state.getState().wish]).toEqual([uid, images[at]])
    expect(cell!.lesions.getState().lesions[0]!.drawing).toBe(drawing)
    stops.forEach((stop) => stop())
  })

  it('keeps the lesions of two phases side by side apart when others come before them', async () => {
    installHost()
    const stops = [followScan(), followAutofill()]
    void openFolderPath('/exam')
    await settle()
    sendPartial([...phase(2), ...phase(3)])
    applyLayoutPreset('2x1')
    fillSlots(['heart:phase:1', 'heart:phase:2'])
    const lesions = visibleCells().map((cell) => {
      const [imageId] = idsOf(stackFramesOf(cell.listed.getState().series.instances))
      cell.loader.stay()
      cell.state.setState({ imageId: imageId! })
      return cell.lesions.getState().activeId
    })
    sendPartial(phase(1), { isDelta: true })
    expect(visibleCells().map(({ seriesUID }) => seriesUID)).toEqual(['heart:phase:2', 'heart:phase:3'])
    expect(visibleCells().map((cell) => cell.lesions.getState().activeId)).toEqual(lesions)
    stops.forEach((stop) => stop())
  })
})

describe('a disc whose directory is that of another', () => {
  const file = (series: string, n: number, isUnread?: true) => image(series, n, { filePath: `/exam/${n}`, instanceNumber: n, isUnread })

  it.each([
    ['shows what the first headers tell, without waiting for the last', 9, ['true', 'true', 'true'], 'true'],
    ['shows a series of few images too', 2, ['true', 'true'], 'true'],
    ['stays with a series of which only some files are others', 9, ['true', 'true', 'true', 'listed'], 'listed'],
  ])('%s', async (_, files, headers, shown) => {
    installHost()
    const stops = [followScan(), followAutofill()]
    void openFolderPath('/exam')
    await settle()
    sendPartial(Array.from({ length: files }, (_, n) => file('listed', n, true)), { phase: 'bootstrap' })
    sendPartial(Array.from({ length: 20 }, (_, n) => image('other', n, { isUnread: true })), { isDelta: true })
    sendPartial(headers.map((series, n) => file(series, n)), { isDelta: true })
    expect(grid.getState().cells[0]?.seriesUID).toBe(shown)
    stops.forEach((stop) => stop())
  })
})
