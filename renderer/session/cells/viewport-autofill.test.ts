import { image, installHost, sendPartial, settle } from '../../../tests/host-stub.ts'
import { describe, expect, it } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { openFolderPath } from '../open/open-sources.ts'
import { followScan } from '../source/scan-session.ts'
import { grid } from './grid.ts'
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
const olderStudy = images('6', 5, { studyInstanceUID: 'older', studyDate: '2001' })
const ofTwoPatients = buildDicomIndex([...images('7', 9, { patientName: 'A', studyInstanceUID: 'other' }), ...olderStudy, ...images('8', 2), ...images('9', 3)])
const withoutPixels = buildDicomIndex([...images('1', 3, { numberOfFrames: 50, hasPixelData: false }), ...images('2', 1)])

describe('filledSlots', () => {
  it.each([
    ['the largest series comes first', '1x1', [none, none, none, none], done, ['3', none, none, none]],
    ['a scan fills one cell only', '2x2', [none, none, none, none], scanning, ['3', none, none, none]],
    ['a scan does not replace its first view', '1x1', ['2', none, none, none], scanning, ['2', none, none, none]],
    ['a scan that has ended shows what the source always begins with', '1x1', ['2', none, none, none], { ...done, replacesEarly: true }, ['3', none, none, none]],
    ['the other cells stay with the study, then with the patient', '2x2', ['9', none, none, none], { index: ofTwoPatients, isBusy: false }, ['9', '8', '6', '7']],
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
    expect(filledSlots({ layoutPreset, series, activeSlot: 0 }, source)).toEqual(expected)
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
