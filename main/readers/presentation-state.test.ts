/*
 * Builds presentation states in memory, runs the whole extraction on them and compares the records
 * that come out. Most cases go through read, which adds elements to a basic state that refers to
 * one image and hands back the record. Two flags matter throughout: partial for content that the
 * viewer does not show, truncated for content beyond a limit. The last test calls the extractor
 * directly, since read throws on a refusal.
 */
import { expect, test } from 'vitest'
import type { PresentationState } from '#shared/dicom/object-records.ts'
import { makeDicom, type Attributes } from '../../tests/dicom/make-dicom.ts'
import { marks, presentationState, refersTo, shape, textAt, window } from '../../tests/dicom/make-presentation.ts'
import { extractPresentationState } from './presentation-state.ts'

const image = { SeriesInstanceUID: '1.2', SOPInstanceUID: '1.2.3' }

/**
 * A refusal becomes a thrown error that carries its code, so a broken test file fails with its
 * reason and callers get a record without an ok check.
 */
function read(rest: Attributes = {}, encoding = {}): PresentationState {
  const reply = extractPresentationState(makeDicom(presentationState([image], rest), encoding))
  if (!reply.ok) throw new Error(reply.error)
  return reply
}

test.each(['implicit', 'explicit', 'bigEndian'] as const)('reads the whole of a state, %s', (transferSyntax) => {
  const layer = (name: string, lab: readonly number[]) => ({ '00700002:CS': name, '00700401:US': lab })
  const state = read(
    {
      '00700081:LO': 'Second look',
      '00700084:PN': 'Doe^Ann',
      ...window(40, 400),
      '00700041:CS': 'Y',
      '00700042:US': 270,
      '20500020:CS': 'IDENTITY',
      '0070005a:SQ': [{ '00700052:SL': [8, 1], '00700053:SL': [1, 6] }],
      '00700060:SQ': [layer('MARKS', [65535, 32896, 32896]), layer('RED', [35579, 53662, 50858]), { '00700002:CS': 'PLAIN' }],
      ...marks([shape('polyline', [1, 1, 5, 1, 5.5, 5, 1, 1], { '00700024:CS': 'Y' })], [textAt('here', [2, 3]), { '00700006:ST': 'anywhere' }], refersTo(image)),
    },
    { transferSyntax },
  )
  // Layer and images belong to the annotation, so each of its marks has to repeat them.
  const about = { layer: 'MARKS', sopInstanceUIDs: ['1.2.3'] }
  // The corners [8, 1] and [1, 6] come out sorted as [1, 1] and [8, 6]. Texts precede shapes,
  // although the shape is the first argument of marks. The polyline is closed because it ends at
  // its first point, 1, 1. In the white layer 32896 * 255 / 65535 is exactly 128, the neutral
  // middle of a and b.
  expect(state).toEqual({
    ok: true,
    label: 'Second look',
    description: 'Second look',
    creator: 'Doe Ann',
    references: [{ seriesInstanceUID: '1.2', sopInstanceUIDs: ['1.2.3'] }],
    voi: { windowCenter: 40, windowWidth: 400 },
    flipHorizontal: true,
    rotation: 270,
    layers: [{ name: 'MARKS', colorRgb: [255, 255, 255] }, { name: 'RED', colorRgb: [255, 0, 0] }, { name: 'PLAIN', colorRgb: null }],
    graphics: [
      { kind: 'text', text: 'here', points: [2, 3], anchor: [2, 3], ...about },
      { kind: 'text', text: 'anywhere', points: [], ...about },
      { kind: 'polyline', points: [1, 1, 5, 1, 5.5, 5, 1, 1], closed: true, filled: true, ...about },
    ],
    displayedAreas: [{ sopInstanceUIDs: [], from: [1, 1], to: [8, 6] }],
    isInverted: false,
    partial: false,
    truncated: false,
  })
})

// Each row has the elements to add and only those fields of the record that they should affect. A
// window of width 0 is skipped without a trace, while two usable windows that differ keep the
// first and set partial. A rotation of 45 falls back to 0. A flip at the top level, even N, wins
// over the one in the displayed area.
test.each<[string, Attributes, Partial<PresentationState>]>([
  ['an inverted scale of greys', { '20500020:CS': 'INVERSE' }, { isInverted: true, partial: false }],
  ['a shutter', { '00181600:CS': 'CIRCULAR' }, { partial: true }],
  ['greys for a printer', { '20500020:CS': 'LIN OD' }, { partial: true }],
  ['a layer of its own', { '60003000:OW': Uint8Array.of(1, 0) }, { partial: true }],
  ['a window without width before a good one', { '00283110:SQ': [{ WindowCenter: 1, WindowWidth: 0 }, { WindowCenter: 40, WindowWidth: 400 }] }, { voi: { windowCenter: 40, windowWidth: 400 }, partial: false }],
  ['a window for each image', { '00283110:SQ': [{ WindowCenter: 1, WindowWidth: 9 }, { WindowCenter: 40, WindowWidth: 400 }] }, { voi: { windowCenter: 1, windowWidth: 9 }, partial: true }],
  ['a table of greys', window(40, 400, { '00283010:SQ': [{ '00283006:US': 1 }] }), { partial: true }],
  ['an odd rotation', { '00700042:US': 45 }, { rotation: 0, partial: true }],
  ['a flip of the displayed area', { '0070005a:SQ': [{ '00700041:CS': 'Y', '00700042:US': 90 }] }, { flipHorizontal: true, rotation: 90 }],
  ['a flip of its own before that', { '00700041:CS': 'N', '0070005a:SQ': [{ '00700041:CS': 'Y' }] }, { flipHorizontal: false }],
  ['a whole series', { ReferencedSeriesSequence: [{ SeriesInstanceUID: '1.2' }] }, { references: [{ seriesInstanceUID: '1.2', sopInstanceUIDs: [] }], partial: false }],
  ['images without a name', { ReferencedSeriesSequence: [{ SeriesInstanceUID: '1.2', ReferencedImageSequence: [{ ReferencedSOPInstanceUID: '' }] }] }, { references: [], partial: true }],
  ['one frame of an image', marks([shape('POINT', [1, 1])], [], { ReferencedImageSequence: [{ ReferencedSOPInstanceUID: '1.2.3', '00081160:IS': 2 }] }), { graphics: [expect.objectContaining({ sopInstanceUIDs: ['1.2.3'], frames: { '1.2.3': [2] } })], partial: false }],
])('understands %s', (_, rest, expected) => {
  expect(read(rest)).toMatchObject(expected)
})

test('leaves out shapes that nobody could draw, and says so where they were meant to be seen', () => {
  const kindsOf = (...shapes: readonly Attributes[]) => {
    const { graphics, partial } = read(marks(shapes))
    return [graphics.map(({ kind, closed }) => (closed ? `closed ${kind}` : kind)).join(), partial]
  }
  // The second circle has one point where two are needed. It is dropped without setting partial.
  expect(kindsOf(shape('CIRCLE', [1, 1, 2, 2]), shape('CIRCLE', [1, 1]), shape('ELLIPSE', [0, 1, 2, 1, 1, 0, 1, 2]))).toEqual(['circle,ellipse', false])
  // Only polylines are reported as closed, so the interpolated curve is not, though it returns to
  // its start. The polyline declares two points but holds two numbers instead of four.
  expect(kindsOf(shape('INTERPOLATED', [1, 1, 2, 2, 1, 1]), shape('POLYLINE', [1, 1], { '00700021:US': 2 }))).toEqual(['interpolated', false])
  // The NaN point goes silently; it is the point in DISPLAY units that sets partial.
  expect(kindsOf(shape('POINT', [1, NaN]), shape('POINT', [1, 1], { '00700005:CS': 'DISPLAY' }))).toEqual(['', true])
  expect(kindsOf(shape('MULTIPOINT', [1, 1, 2, 2]))).toEqual(['', true])
})

test('holds a file of any size to what a page can draw', () => {
  // 20,002 numbers are 10,001 points, one more than a shape may keep. With the 2,000 single points
  // there are also 2,001 marks, one too many.
  const long = shape('POLYLINE', Array.from({ length: 20_002 }, (_, at) => at))
  // The points take 80,008 bytes. An explicit encoding has only 16 bits for the length of such an
  // element; the implicit one has 32.
  const drawn = read(marks([long, ...Array.from({ length: 2_000 }, () => shape('POINT', [1, 1]))]), { transferSyntax: 'implicit' })
  expect([drawn.graphics.length, drawn.graphics[0]!.points.length, drawn.truncated]).toEqual([2_000, 20_000, true])
})

test('refuses what is no presentation state', () => {
  expect(extractPresentationState(makeDicom())).toEqual({ ok: false, error: 'notPresentationState' })
  // Zeros do not parse as DICOM, so this fails before the class of the file is looked at.
  expect(extractPresentationState(new Uint8Array(300))).toEqual({ ok: false, error: 'readFailed' })
})
