import { describe, expect, test, vi } from 'vitest'
import type { InstanceRecord } from '../images/instance-record.ts'
import { countParentImageSeries, followSeries, lastingSeriesUid, phaseSiblingsInStudy } from './series-queries.ts'
import { buildDicomIndex, createIndexBuilder, type DicomIndex, type IndexSeries } from './study-index.ts'

let made = 0
const record = (fields: Partial<InstanceRecord> = {}): InstanceRecord => {
  const number = ++made
  return {
    filePath: `/f/${number}`,
    patientId: 'P',
    studyInstanceUID: 'study',
    seriesInstanceUID: 'series',
    sopInstanceUID: `sop ${number}`,
    modality: 'MR',
    hasPixelData: true,
    ...fields,
  }
}
const at = (position: number, fields: Partial<InstanceRecord> = {}): InstanceRecord =>
  record({ imagePositionPatient: [0, 0, position], imageOrientationPatient: [1, 0, 0, 0, 1, 0], ...fields })

const seriesOf = (index: DicomIndex): readonly IndexSeries[] =>
  index.patients.flatMap((patient) => patient.studies.flatMap((study) => study.series))
const rows = (records: readonly InstanceRecord[]): [string, number][] =>
  seriesOf(buildDicomIndex(records)).map((series) => [series.seriesInstanceUID, series.instances.length])
const order = (records: readonly InstanceRecord[]): (number | undefined)[] =>
  seriesOf(buildDicomIndex(records)).flatMap((series) => series.instances.map((instance) => instance.instanceNumber))

/** Images of each position at each time, with the times of one position behind each other. */
const film = (positions: number, times: readonly Partial<InstanceRecord>[]): InstanceRecord[] =>
  Array.from({ length: positions }, (_, slice) => times.map((time) => at(slice, time))).flat()

const twoTimes = (positions: number): InstanceRecord[] => film(positions, [{ triggerTime: 0 }, { triggerTime: 400 }])

describe('phases', () => {
  const split = twoTimes(20)
  test.each<[string, InstanceRecord[], number[]]>([
    ['20 slices at two trigger times', split, [20, 20]],
    ['one more slice at one of the positions', [...split, at(3, { triggerTime: 800 })], [20, 20, 1]],
    ['a plain stack with one slice twice', [...film(20, [{ triggerTime: 0 }]), at(3, { triggerTime: 9 })], [21]],
    ['times that differ from slice to slice', Array.from({ length: 8 }, (_, i) => at(i >> 1, { triggerTime: i })), [8]],
    ['acquisition times', film(2, [{ acquisitionTime: '101530.5' }, { acquisitionTime: '101531' }]), [2, 2]],
    ['impossible times', film(2, [{ acquisitionTime: '240000' }, { acquisitionTime: '10:15' }]), [4]],
    ['positions rounded by the writer', [at(0, { triggerTime: 0 }), at(0.004, { triggerTime: 1 }), at(1, { triggerTime: 0 }), at(0.996, { triggerTime: 1 })], [2, 2]],
    ['a film of a single slice', film(1, [{ triggerTime: 0 }, { triggerTime: 40 }, { triggerTime: 80 }]), [3]],
    ['records that lack a position', [...film(2, [{ triggerTime: 0 }, { triggerTime: 1 }]), record(), record()], [6]],
  ])('%s', (_, records, sizes) => {
    expect(rows(records).map(([, size]) => size)).toEqual(sizes)
  })

  test('go on past midnight', () => {
    const times = ['235930', '000010', '000050'].map((acquisitionTime, index) => ({ acquisitionTime, instanceNumber: index + 1 }))
    expect(order(film(2, times))).toEqual([1, 1, 2, 2, 3, 3])
  })

  test('are ordered by time, know their parent and count as one series', () => {
    const index = buildDicomIndex(split.toReversed())
    const [first, second] = seriesOf(index)
    expect(first).toMatchObject({ seriesInstanceUID: 'series:phase:1', phaseOf: 'series', phaseIndex: 1, phaseCount: 2 })
    expect(new Set(second?.instances.map((instance) => instance.triggerTime))).toEqual(new Set([400]))
    expect(countParentImageSeries(index)).toBe(1)
    expect(phaseSiblingsInStudy(seriesOf(index), 'series:phase:2').map((sibling) => sibling.phaseIndex)).toEqual([1, 2])
    const rivals = [...seriesOf(index), { ...(second as IndexSeries), seriesInstanceUID: 'other' }]
    expect(phaseSiblingsInStudy(rivals, 'series:phase:1')).toEqual([])
  })

  test('a series is found again after it was split, and after it became whole', () => {
    const index = buildDicomIndex(split)
    const shown = (row: IndexSeries) => row.instances.includes(split[1]!)
    expect(followSeries(index, 'series')?.seriesInstanceUID).toBe('series:phase:1')
    expect(followSeries(index, 'series', shown)?.seriesInstanceUID).toBe('series:phase:2')
    const whole = buildDicomIndex([...split, at(3)])
    expect(followSeries(whole, 'series:phase:2', shown)?.seriesInstanceUID).toBe('series')
    expect(followSeries(whole, 'gone')).toBeUndefined()
  })
})

describe('slices are ordered', () => {
  const numbered = (positions: number[], numbers: number[]): InstanceRecord[] =>
    positions.map((position, index) => at(position, { instanceNumber: numbers[index] }))
  test.each<[string, InstanceRecord[], (number | undefined)[]]>([
    ['by position', numbered([3, 1, 2], [3, 1, 2]), [1, 2, 3]],
    ['against it when the scanner counted the other way', numbered([1, 2, 3], [30, 20, 10]), [10, 20, 30]],
    ['along it when the numbers are undecided', numbered([1, 2, 3], [2, 1, 3]), [2, 1, 3]],
    ['by number when one lacks a position', [...numbered([9, 5], [1, 2]), record({ instanceNumber: 3 })], [1, 2, 3]],
    ['by number without any', [record(), record({ instanceNumber: 10 }), record({ instanceNumber: 9 })], [9, 10, undefined]],
    [
      'by number when the planes cross',
      [at(5, { instanceNumber: 1 }), at(0, { instanceNumber: 2, imageOrientationPatient: [0, 1, 0, 0, 0, -1] })],
      [1, 2],
    ],
  ])('%s', (_, records, expected) => {
    expect(order(records)).toEqual(expected)
  })
})

describe('the tree', () => {
  test('of several copies the whole one stays, at the place of the first', () => {
    const whole = record({ sopInstanceUID: 'a' })
    const others = [{ hasPixelData: false, numberOfFrames: 2 }, { isDamaged: true } as const]
    for (const copies of others.map((fields) => [record({ sopInstanceUID: 'a', ...fields }), whole])) {
      for (const list of [copies, copies.toReversed()]) expect(seriesOf(buildDicomIndex(list))[0]?.instances).toEqual([whole])
    }
    // Two images to which a careless program gave one UID are still two images.
    expect(rows([1, 2].map((instanceNumber) => record({ sopInstanceUID: 'a', instanceNumber })))).toEqual([['series', 2]])
    const places = [0, 1, 2, 2].map((z) => record({ sopInstanceUID: 'a', imagePositionPatient: [0, 0, z] }))
    expect(rows(places)).toEqual([['series', 3]])
    expect(rows([record({ sopInstanceUID: undefined }), record({ sopInstanceUID: undefined })])).toEqual([['series', 2]])
  })

  test('lists documents beside images of the same series, and attachments on their study', () => {
    const index = buildDicomIndex([
      record({ seriesInstanceUID: 'empty', hasPixelData: false, modality: 'RTPLAN' }),
      record({ kind: 'document', hasPixelData: false }),
      record(),
      record({ kind: 'keyObject', hasPixelData: false, seriesDescription: ' Marks ' }),
      record({ kind: 'presentationState', sopInstanceUID: undefined }),
      record({ seriesInstanceUID: 'report', kind: 'report', hasPixelData: false }),
      record({ seriesInstanceUID: 'hidden', modality: 'pr' }),
    ])
    expect(seriesOf(index).map((series) => series.seriesInstanceUID)).toEqual(['series:document', 'series', 'report'])
    expect(index.patients[0]?.studies[0]).toMatchObject({ modality: 'MR', keyObjects: [{ label: 'Marks' }], presentationStates: [] })
  })

  test('attachments stand in one order, whichever was found first', () => {
    const marks = [{ instanceNumber: 1 }, { instanceNumber: 2 }, { instanceNumber: 10 }, { sopInstanceUID: '1.9' }, { sopInstanceUID: '1.10' }]
    const files = marks.map((fields, index) => record({ kind: 'keyObject', filePath: `/f/${index}`, seriesNumber: 1, ...fields }))
    const copies = [...files, record({ kind: 'keyObject', filePath: '/g', sopInstanceUID: '1.10' })]
    const listed = (records: readonly InstanceRecord[]) => buildDicomIndex(records).patients[0]?.studies[0]?.keyObjects.map(({ filePath }) => filePath)
    const expected = ['/f/0', '/f/1', '/f/2', '/f/3', '/f/4', '/g']
    expect([listed(copies), listed(copies.toReversed())]).toEqual([expected, expected])
  })

  test('gives each row an identifier of its own, also where a series stands under two studies', () => {
    const builder = createIndexBuilder()
    const shown = record()
    builder.apply([shown, ...twoTimes(2).map((each) => ({ ...each, studyInstanceUID: 'other' }))])
    const index = builder.apply([record({ patientId: 'Q' }), record({ kind: 'report' }), record({ kind: 'waveform' })])
    const uids = seriesOf(index).map((series) => series.seriesInstanceUID)
    expect(new Set(uids).size).toBe(6)
    expect(phaseSiblingsInStudy(seriesOf(index), uids.find((uid) => uid.endsWith(':phase:1')) ?? '')).toHaveLength(2)
    expect(followSeries(index, 'series', (row) => row.instances.includes(shown))?.instances).toEqual([shown])
    const [one, other] = rows([{}, { studyInstanceUID: 'other' }].map(record))
    expect(one).not.toEqual(other)
  })

  test('names a study and its series for good, whatever else is open', () => {
    const phases = twoTimes(2)
    const alone = buildDicomIndex(phases)
    const among = buildDicomIndex([...phases, ...phases.map((each) => ({ ...each, filePath: `${each.filePath} copy`, patientName: 'Roe' }))])
    const names = ({ patients }: DicomIndex) => patients.map(({ studies: [study] }) => [study!.key, ...study!.series.map((row) => lastingSeriesUid(row.seriesInstanceUID))])
    const [one, other] = names(among)
    expect([one, other]).toContainEqual(names(alone)[0])
    expect([one![0] === other![0], one!.slice(1)]).toEqual([false, ['series:phase:1', 'series:phase:2']])
    expect(buildDicomIndex([record({ patientId: '0001', isUnread: true })]).patients[0]!.studies[0]!.key).toBe('study')
  })

  test('keeps patients, studies and series in order', () => {
    const names = buildDicomIndex([
      record({ patientName: 'B' }),
      record({ patientName: 'A', patientId: undefined }),
      record({ patientName: undefined, patientId: undefined }),
      record({ patientName: undefined, patientId: undefined, studyInstanceUID: undefined }),
    ]).patients.map((patient) => patient.patientName)
    expect(names).toEqual([undefined, 'A', 'B'])

    const dates = ['19951223', undefined, '20240105', '1995-12-24'].map((studyDate) => record({ studyDate, studyInstanceUID: `${studyDate}` }))
    expect(buildDicomIndex(dates).patients[0]?.studies.map((study) => study.studyDate)).toEqual(['20240105', '1995-12-24', '19951223', undefined])
    const times = [['1999.05.24'], ['20240105', '081500'], ['20240105', '14:30:00'], ['20240105', '120000']].map(([studyDate, studyTime]) => record({ studyDate, studyTime, studyInstanceUID: `${studyDate} ${studyTime}` }))
    expect(buildDicomIndex(times).patients[0]?.studies.map((study) => study.studyTime ?? study.studyDate)).toEqual(['14:30:00', '120000', '081500', '1999.05.24'])

    const twins = ['1.10', '1.9'].map((studyInstanceUID) => record({ studyDate: '20240105', studyInstanceUID }))
    for (const found of [twins, twins.toReversed()]) {
      expect(buildDicomIndex(found).patients[0]?.studies.map((study) => study.studyInstanceUID)).toEqual(['1.9', '1.10'])
    }

    const chest = ['PA', 'LAT'].map((seriesDescription, index) => record({ seriesDescription, instanceNumber: index + 1 }))
    expect(seriesOf(buildDicomIndex(chest.toReversed()))[0]?.seriesDescription).toBe('PA')

    const series: [number | undefined, string][] = [[2, ''], [undefined, ''], [1, 'b'], [1, 'A']]
    const numbered = series.map(([seriesNumber, seriesDescription], index) =>
      record({ seriesNumber, seriesDescription, seriesInstanceUID: `${index}` }),
    )
    expect(rows(numbered).map(([uid]) => uid)).toEqual(['3', '2', '0', '1'])
  })
})

test.each([
  ['in capitals, with a comma', [{ patientName: 'Grün^Eva', patientId: ' 1  2 ' }, { patientName: 'GRÜN, EVA^ ^', patientId: '1 2' }], 1],
  ['without an umlaut, and in other scripts as well', [{ patientName: 'Grün^Eva' }, { patientName: 'GRUEN^EVA' }, { patientName: 'Grun^Eva=Грюн^Ева' }], 1],
  ['in Turkish and in English letters', [{ patientName: 'Işık^Ali' }, { patientName: 'IŞIK^ALİ' }, { patientName: 'ISIK^ALI' }], 1],
  ['in Turkish letters that were taken for others', [{ patientName: 'IÞIK^ÝDÝL GÜLDAÐ', patientId: '1' }, { patientName: 'Işık^İdil Güldağ', patientId: '1' }], 1],
  ['alike, with another ID', [{ patientName: 'Grün^Eva' }, { patientName: 'Grün^Eva', patientId: 'Q' }], 2],
  ['almost alike', [{ patientName: 'Maier^Karl' }, { patientName: 'Maier^Karla' }], 2],
])('of people whose names are written %s, the list has one heading for each', (_, images, count) => {
  const found = images.map((image, at) => record({ studyDate: `2024010${at}`, studyInstanceUID: `${at}`, ...image }))
  for (const records of [found, found.toReversed()]) {
    const { patients } = buildDicomIndex(records)
    expect([patients.length, patients[0]?.patientName]).toEqual([count, count === 1 ? images.at(-1)?.patientName : images[0]?.patientName])
  }
})

describe('an index that grows', () => {
  test('ends as one that is built at once, whatever changed on the way', () => {
    const bootstrap = film(3, [{}, {}]).map((instance, directoryRecordOrder) => ({
      filePath: instance.filePath,
      studyInstanceUID: 'from directory',
      seriesInstanceUID: 'series',
      hasPixelData: true,
      directoryRecordOrder,
    }))
    const headers = bootstrap.map(({ filePath }, index) => at(index >> 1, { filePath, triggerTime: index % 2, patientName: 'Doe' }))
    const other = Array.from({ length: 30 }, (_, index) => record({ patientName: `N${(index * 7) % 30}`, patientId: `${index % 15}` }))
    const builder = createIndexBuilder()
    builder.apply([...bootstrap, ...other.slice(0, 9)])
    for (let start = 0; start < 6; start++) builder.apply([headers[start] as InstanceRecord, ...other.slice(start * 5, start * 5 + 5)])
    expect(builder.apply([])).toEqual(buildDicomIndex([...headers, ...other]))
  })

  test('puts what a DICOMDIR lists in order anew when the headers tell more', () => {
    const named = [{ studyInstanceUID: 'a', seriesInstanceUID: 'a1' }, { studyInstanceUID: 'b', seriesInstanceUID: 'b1', studyDescription: 'Head' }]
    const listed = [...named, { studyInstanceUID: 'b', seriesInstanceUID: 'b2' }].map((fields, at) => record({ studyDate: '20240105', seriesNumber: at, ...fields }))
    const builder = createIndexBuilder()
    const uids = (records: readonly InstanceRecord[]) => seriesOf(builder.apply(records)).map((row) => row.seriesInstanceUID)
    expect(uids(listed.map((each) => ({ ...each, isUnread: true as const })))).toEqual(['a1', 'b1', 'b2'])
    expect(uids([{ ...listed[0]!, studyDescription: 'Neck' }, { ...listed[1]!, seriesNumber: 9 }, listed[2]!])).toEqual(['b2', 'b1', 'a1'])
  })

  test.each<[name: string, listed: string, header: Partial<InstanceRecord>, isSame: boolean]>([
    ['who is written in other letters', 'Muller^Ayse Isik', {}, true],
    ['unless the ID differs too', 'Muller^Ayse Isik', { patientId: 'Q' }, false],
    ['unless it is somebody else with the same ID', 'Schmidt', {}, false],
    ['unless it may be somebody else', '', {}, false],
  ])('keeps the series of a patient of a DICOMDIR together %s', (_, patientName, header, isSame) => {
    const files = ['a', 'b'].map((seriesInstanceUID) => record({ seriesInstanceUID, patientName }))
    const builder = createIndexBuilder()
    builder.apply(files.map((each) => ({ ...each, isUnread: true as const })))
    const name = 'Müller^Ayşe Işık'
    const { patients } = builder.apply([{ ...files[0]!, patientName: name, ...header }])
    const series = patients.map((patient) => [patient.patientName, patient.studies[0]!.series.length])
    expect(series.toSorted()).toEqual(isSame ? [[name, 2]] : [[name, 1], [patientName, 1]].toSorted())
  })

  test.each(['??????^????', 'Ïåòðîâ^Ï¸òð', 'È«^±æµ¿', 'PETROV^PETR'])('takes %s in a DICOMDIR for the name in the first header', (patientName) => {
    const files = ['a', 'b', 'c'].map((seriesInstanceUID) => record({ seriesInstanceUID, patientName }))
    const builder = createIndexBuilder()
    builder.apply(files.map((each) => ({ ...each, isUnread: true as const })))
    const headers = ['Петров^Пётр', 'Иванов^Иван'].map((name, at) => ({ ...files[at]!, patientName: name }))
    const { patients } = builder.apply(headers)
    expect(patients.map((patient) => [patient.patientName, patient.studies[0]!.series.length])).toEqual([['Иванов^Иван', 1], ['Петров^Пётр', 2]])
  })

  test('lets a long series lag behind while more is to come, but not for good', () => {
    const clock = vi.spyOn(Date, 'now').mockReturnValue(1000)
    const builder = createIndexBuilder()
    const shown = (records: readonly InstanceRecord[], isMoreToCome: boolean) => seriesOf(builder.apply(records, isMoreToCome))[0]?.instances.length
    expect(shown(Array.from({ length: 6000 }, (_, slice) => at(slice)), true)).toBe(6000)
    expect(shown([at(-1)], true)).toBe(6000)
    clock.mockReturnValue(1500)
    expect(shown([at(-2)], true)).toBe(6002)
    expect(shown([at(-3)], true)).toBe(6002)
    // The series rests however fast it grows.
    clock.mockReturnValue(2000)
    expect(shown(Array.from({ length: 20_000 }, (_, slice) => at(6000 + slice)), true)).toBe(26_003)
    expect(shown([at(-4)], true)).toBe(26_003)
    expect(shown([], false)).toBe(26_004)
    clock.mockRestore()
  })

  test('makes anew only what a change touches', () => {
    const builder = createIndexBuilder()
    const studies = ['x', 'y'].flatMap((studyInstanceUID) =>
      ['1', '2'].map((uid) => record({ patientId: studyInstanceUID, studyInstanceUID, seriesInstanceUID: `${studyInstanceUID}${uid}` })),
    )
    const before = builder.apply(studies)
    const after = builder.apply([record({ patientId: 'y', studyInstanceUID: 'y', seriesInstanceUID: 'y1' })])
    expect(after.patients[0]).toBe(before.patients[0])
    expect(after.patients[1]).not.toBe(before.patients[1])
    const series = [before, after].map((index) => Object.fromEntries(seriesOf(index).map((row) => [row.seriesInstanceUID, row])))
    expect(series[1]?.y2).toBe(series[0]?.y2)
    expect(series[1]?.y1?.instances).toHaveLength(2)
  })
})

test.each<[string, Partial<InstanceRecord>, readonly (string | undefined)[], string[][]]>([
  ['namesakes without an ID are told apart by their birth dates', { patientId: '' }, ['19610203', '19881201', '19610203'], [['0', '2'], ['1']]],
  ['so are people who share an ID and have no name', { patientName: ' ' }, ['19610203', '1988.12.01'], [['0'], ['1']]],
  ['without a second birth date they are one', { patientId: '' }, ['19610203', undefined, ' '], [['0', '1', '2']]],
  ['a study without one may be of either', { patientId: '' }, ['19610203', undefined, '19881201'], [['1'], ['0'], ['2']]],
  ['a mistyped birth date makes no second patient of one with an ID and a name', {}, ['19610203', '19610302'], [['0', '1']]],
])('%s', (_, patient, birthDates, expected) => {
  const records = birthDates.map((patientBirthDate, at) => record({ patientName: 'Berg^Anna', patientBirthDate, studyInstanceUID: `${at}`, seriesInstanceUID: `s${at}`, ...patient }))
  for (const found of [records, records.toReversed()]) {
    expect(buildDicomIndex(found).patients.map(({ studies }) => studies.map(({ studyInstanceUID }) => studyInstanceUID))).toEqual(expected)
  }
})
