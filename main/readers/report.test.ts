/*
 * Builds small DICOM objects in memory, passes them to the two extractors and compares the replies
 * with expected trees, labels or errors. `read` wraps content items in a report named "Report",
 * and `nodesOf` goes one step further and hands out the bare tree. Where a test needs another SOP
 * class, another title or damaged bytes, it calls `makeDicom` itself. No state is shared, so the
 * tests can run in any order.
 */
import { expect, test } from 'vitest'
import type { ReportNode } from '#shared/dicom/object-records.ts'
import { makeDicom, type Attributes, type Encoding } from '../../tests/dicom/make-dicom.ts'
import { report, reportCode, reportItem, reportNumber, reportText } from '../../tests/dicom/make-report.ts'
import { extractKeyObjectRefs, extractReport } from './report.ts'

/**
 * `rest` holds attributes of the outermost data set, such as its character set, and `encoding`
 * changes how the same content is written to bytes.
 */
const read = (content: readonly Attributes[], rest?: Attributes, encoding?: Encoding) => extractReport(makeDicom(report('Report', content, rest), encoding))
/**
 * Throws on an error reply, so a failing test shows the error code, and the compiler knows below
 * that `nodes` exists.
 */
const nodesOf = (content: readonly Attributes[], rest?: Attributes): readonly ReportNode[] => {
  const reply = read(content, rest)
  if (!reply.ok) throw new Error(reply.error)
  return reply.nodes
}
/**
 * The frames go into the same sequence item as the UID, because the reader takes both from the
 * first item of that sequence.
 */
const image = (type: string, uid: string, frames: Attributes = {}) =>
  reportItem(type, undefined, { ReferencedSOPSequence: [{ ReferencedSOPInstanceUID: uid, ...frames }] })

// Children are read before the type of their parent is looked at, so a number and a text keep
// theirs just as a container does. `toMatchObject` compares only the fields listed here.
test('keeps what qualifies a value, at every level', () => {
  const size = reportNumber('Diameter', '12.5', 'mm', [reportCode('Side', 'Left')])
  const reply = read([reportItem('CONTAINER', 'Findings', { '0040a050:CS': 'SEPARATE' }, [size, reportText('Nodule', 'seen', [reportCode('Certainty', 'doubtful')])])])
  expect(reply).toMatchObject({
    ok: true,
    title: 'Report',
    truncated: false,
    nodes: [
      {
        type: 'container', label: 'Findings', continuity: 'SEPARATE', relationship: 'CONTAINS',
        children: [
          { type: 'num', label: 'Diameter', value: '12.5', unit: 'mm', children: [{ type: 'text', label: 'Side', text: 'Left' }] },
          { type: 'text', text: 'seen', children: [{ label: 'Certainty', text: 'doubtful' }] },
        ],
      },
    ],
  })
})

/**
 * Each argument becomes one item of the measured value sequence; the rows below also put two
 * numbers into a single item.
 */
const measured = (...values: Attributes[]) => reportItem('NUM', 'x', { '0040a300:SQ': values })
/**
 * The unit belongs to each measured value, so it is spread into every one of them; the reader
 * still states it once when they agree.
 */
const mm = { '004008ea:SQ': [{ '00080104:LO': 'mm' }] }

// Each row is one item and the part of its node that matters. The lower-case `pname` and `table`
// show that types are compared in capitals. A moment loses its fraction but keeps its offset from
// UTC, while a date with an hour and no minutes stays as written. A type for which no text can be
// made becomes `unsupported` rather than vanishing.
test.each<[string, Attributes, Partial<Record<string, string>>]>([
  ['two numbers of one unit', measured({ '0040a30a:DS': 12.5, ...mm }, { '0040a30a:DS': 3, ...mm }), { value: '12.5, 3', unit: 'mm' }],
  ['two numbers in one value', measured({ '0040a30a:DS': [1, 2] }), { value: '1, 2', unit: '' }],
  ['no number, and why', reportItem('NUM', 'x', { '0040a301:SQ': [{ '00080104:LO': 'Not measurable' }] }), { value: '— (Not measurable)', unit: '' }],
  ['no number', reportItem('NUM', 'x'), { value: '—', unit: '' }],
  ['a moment', reportItem('DATETIME', 'x', { '0040a120:DT': '20240131235959.123+0100' }), { text: '2024-01-31 23:59:59+0100' }],
  ['a day', reportItem('DATETIME', 'x', { '0040a120:DT': '20240131' }), { text: '2024-01-31' }],
  ['an hour', reportItem('DATETIME', 'x', { '0040a120:DT': '2024013123' }), { text: '2024013123' }],
  ['a time', reportItem('TIME', 'x', { '0040a121:DA': '', '0040a122:TM': '0930' }), { text: '09:30' }],
  ['a person', reportItem('pname', 'x', { '0040a123:PN': 'Doe^Jane^^Dr' }), { text: 'Doe Jane Dr' }],
  ['old line ends', reportText('x', 'one\r\ntwo\rthree'), { text: 'one\ntwo\nthree' }],
  ['a table', reportItem('table', 'x'), { type: 'unsupported', valueType: 'TABLE' }],
  ['a place in an image', reportItem('SCOORD', 'x'), { type: 'reference', refKind: 'coordinates' }],
])('reads %s', (_, item, expected) => {
  // An array matches only one of equal length, so this also proves that one item gives exactly one
  // node.
  expect(nodesOf([item])).toMatchObject([expected])
})

// The bytes are chosen so that a wrong character set shows: 0xe3 is γ in ISO_IR 126 but ã in
// ISO_IR 100, and 0xe4 is ä in ISO_IR 100 but δ in ISO_IR 126. The inner item states no set and
// takes the Greek one around it; its neighbour takes that of the file. The trailing 0x20 pads to
// an even length and must not appear in the text.
test('each item has its own character set, or that of the item around it', () => {
  const greek: Attributes = { SpecificCharacterSet: 'ISO_IR 126', TextValue: Buffer.from([0xe1, 0xe2]) }
  const inside = reportItem('TEXT', undefined, { TextValue: Buffer.from([0xe3, 0x20]) })
  const latin = reportItem('TEXT', undefined, { TextValue: Buffer.from([0xe4, 0x20]) })
  const nodes = nodesOf([reportItem('TEXT', undefined, greek, [inside]), latin], { SpecificCharacterSet: 'ISO_IR 100' })
  expect(nodes).toMatchObject([{ text: 'αβ', children: [{ text: 'γ' }] }, { text: 'ä' }])
})

test('a report without end is cut', () => {
  // Counts down to 0 inclusive, so `deep(40)` is 41 containers, one inside the other, of which 32
  // are kept.
  const deep = (levels: number): Attributes => reportItem('CONTAINER', 'x', {}, levels > 0 ? [deep(levels - 1)] : [])
  const depthOf = (nodes: readonly ReportNode[]): number => (nodes.length === 0 ? 0 : 1 + depthOf(nodes[0]!.children))
  const nested = read([deep(40)])
  expect(nested).toMatchObject({ ok: true, truncated: true })
  expect(nested.ok && depthOf(nested.nodes)).toBe(32)

  // One item above the limit on nodes. The reader sets `truncated` when it meets the item it can
  // no longer take, so exactly 10,000 items would not count as cut.
  const long = read(Array.from({ length: 10_001 }, () => reportItem('TEXT', undefined)))
  expect(long).toMatchObject({ ok: true, truncated: true })
  expect(long.ok && long.nodes.length).toBe(10_000)
  // The ellipsis comes on top of the 65,535 characters kept, and a shortened text does not make
  // `nodesOf` fail.
  expect(nodesOf([reportText('x', 'a'.repeat(100_000))])).toMatchObject([{ text: `${'a'.repeat(65_535)}…` }])
})

test('a selection of key images names them and their frames', () => {
  // 1.2 lies one level down, to show that the whole tree is searched. 1.3 is a waveform and must
  // be missing from the result.
  const content = [image('IMAGE', '1.1'), reportItem('CONTAINER', 'More', {}, [image('IMAGE', '1.2', { '00081160:IS': [7, 9] }), image('WAVEFORM', '1.3')])]
  const keyObject = makeDicom(report('Of Interest', content, { SOPClassUID: '1.2.840.10008.5.1.4.1.1.88.59' }))
  const images = [{ sopInstanceUID: '1.1' }, { sopInstanceUID: '1.2', frames: [7, 9] }]
  expect(extractKeyObjectRefs(keyObject)).toEqual({ ok: true, label: 'Of Interest', sopInstanceUIDs: ['1.1', '1.2'], images, isWarning: false })
  // The SOP class alone decides which extractor accepts an object: the same content is refused
  // here, and below the other way round.
  expect(extractReport(keyObject)).toEqual({ ok: false, error: 'notReport' })
  expect(extractKeyObjectRefs(makeDicom(report('Report', content)))).toEqual({ ok: false, error: 'notReport' })
})

// Without a meaning the title falls back to the bare code, which gives way to the known wording
// for 113001 and to null for 113000, which is no warning. The codes count only under the scheme
// DCM, so 113001 of 99OURS is harmless; REJ1 warns through the word "Rejected" alone. A title with
// words of its own keeps them, even when its code is a warning.
test.each([
  ['113000', 'DCM', 'Of Interest', 'Of Interest', false],
  ['113037', 'DCM', 'Aus Sicherheitsgründen verworfen', 'Aus Sicherheitsgründen verworfen', true],
  ['113000', 'DCM', undefined, null, false],
  ['113001', 'DCM', undefined, 'Rejected for Quality Reasons', true],
  ['113001', '99OURS', 'Best of all', 'Best of all', false],
  ['REJ1', '99OURS', 'Rejected', 'Rejected', true],
])('the title %s of %s, %s, is read as %s; a warning: %s', (value, scheme, meaning, label, isWarning) => {
  const title = { '00080100:SH': value, '00080102:SH': scheme, ...(meaning === undefined ? {} : { '00080104:LO': meaning }) }
  // The character set is needed for the ü in one of the titles.
  const rest = { SOPClassUID: '1.2.840.10008.5.1.4.1.1.88.59', SpecificCharacterSet: 'ISO_IR 100', ConceptNameCodeSequence: [title] }
  expect(extractKeyObjectRefs(makeDicom(report('', [], rest)))).toMatchObject({ label, isWarning })
})

// The same report in other encodings has to give the same text.
test.each<Encoding>([{ transferSyntax: 'deflated' }, { transferSyntax: 'bigEndian' }, { transferSyntax: 'implicit', undefinedLengths: true }])('reads %o', (encoding) => {
  expect(read([reportText('Summary', 'Normal')], {}, encoding)).toMatchObject({ ok: true, nodes: [{ text: 'Normal' }] })
})

// A cut file gives an error, not the part that could be read: "Normal" without the "not quite"
// behind it would mislead. Two stray bytes after a complete report do no harm.
test('half a report is none', () => {
  const file = makeDicom(report('Report', [reportText('Summary', 'Normal'), reportText('But', 'not quite')]))
  expect(extractReport(file.subarray(0, -20))).toEqual({ ok: false, error: 'readFailed' })
  expect(extractReport(Buffer.concat([file, Buffer.from('\r\n')]))).toMatchObject({ ok: true })
})
