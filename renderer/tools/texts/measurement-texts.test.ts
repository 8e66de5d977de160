import { registerDefaultProviders, utilities } from '@cornerstonejs/metadata'
import { afterEach, beforeAll, expect, test } from 'vitest'
import { makeDicom, type Attributes } from '../../../tests/dicom/make-dicom.ts'
import { toMeasure, type Annotation } from '../../imaging/index.ts'
import { i18n } from '../../ui/index.ts'
import { finishCalibration, forgetCalibrations, startCalibration, takeCalibrationLine } from '../calibration/calibrations.ts'
import { angleLines, bidirectionalLines, cobbLines, lengthLines, regionLines, regionTexts, type Lines } from './measurement-texts.ts'

const [CM, SECONDS, CM_PER_SECOND] = [3, 4, 7]
/** A region of 50 rows of an ultrasound image. The codes of the two units say what its columns and rows measure. */
const region50 = (top: number, PhysicalUnitsXDirection: number, PhysicalUnitsYDirection: number): Attributes => ({
  RegionLocationMinX0: 0, RegionLocationMinY0: top, RegionLocationMaxX1: 99, RegionLocationMaxY1: top + 49, PhysicalUnitsXDirection, PhysicalUnitsYDirection,
})

const images: Readonly<Record<string, Attributes>> = {
  ct: {},
  bare: { PixelSpacing: undefined },
  /** A radiograph shows shadows, which are larger than what casts them. */
  xray: { SOPClassUID: '1.2.840.10008.5.1.4.1.1.1.1', PixelSpacing: undefined, ImagerPixelSpacing: [1, 1] },
  /** Shows tissue above a spectrum, and an ECG across both. */
  duplex: { PixelSpacing: [0.5, 0.5], SequenceOfUltrasoundRegions: [region50(0, CM, CM), region50(50, SECONDS, CM_PER_SECOND), region50(25, SECONDS, 0)] },
  /** The lower region shows tissue twice as large as the upper one. */
  dual: { PixelSpacing: [1, 1], SequenceOfUltrasoundRegions: [0, 50].map((top) => ({ ...region50(top, CM, CM), PhysicalDeltaX: top ? 0.05 : 0.1, PhysicalDeltaY: top ? 0.05 : 0.1 })) },
  /** Its lower half is covered by the same tissue, four times as large. The flag says that the whole lies behind. */
  inset: {
    PixelSpacing: [1, 1],
    SequenceOfUltrasoundRegions: [
      { ...region50(0, CM, CM), RegionLocationMaxY1: 99, RegionFlags: 1, PhysicalDeltaX: 0.1, PhysicalDeltaY: 0.1 },
      { ...region50(50, CM, CM), RegionFlags: 2, PhysicalDeltaX: 0.025, PhysicalDeltaY: 0.025 },
    ],
  },
}
beforeAll(async () => {
  registerDefaultProviders()
  for (const [id, attributes] of Object.entries(images)) await utilities.addDicomPart10Instance(id, new Uint8Array(makeDicom(attributes)))
})
afterEach(() => void i18n.changeLanguage('en'))

type Point = [number, number, number]
const drawn = (...points: Point[]) => ({ handles: { points } })

test.each<[string, Lines, string, Point[], readonly string[]]>([
  ['a length', lengthLines, 'ct', [[0, 0, 0], [3, 4, 0]], ['5.00 mm']],
  ['without the size of a pixel', lengthLines, 'bare', [[0, 0, 0], [30, 40, 0]], ['50.0 px']],
  ['on a radiograph', lengthLines, 'xray', [[0, 0, 0], [30, 40, 0]], ['50.0 mm Proj']],
  ['on tissue', lengthLines, 'duplex', [[0, 0, 0], [0, 24, 0]], ['24.0 mm']],
  ['on a spectrum, which has none', lengthLines, 'duplex', [[0, 30, 0], [20, 30, 0]], ['40.0 px']],
  ['from tissue into a spectrum', lengthLines, 'duplex', [[0, 20, 0], [0, 30, 0]], ['20.0 px']],
  ['on tissue at the scale of the image', lengthLines, 'dual', [[0, 10, 0], [40, 10, 0]], ['40.0 mm']],
  ['on tissue at another scale', lengthLines, 'dual', [[0, 60, 0], [40, 60, 0]], ['20.0 mm']],
  ['from tissue at one scale into tissue at another', lengthLines, 'dual', [[0, 40, 0], [0, 60, 0]], ['20.0 px']],
  ['on tissue that covers other tissue', lengthLines, 'inset', [[0, 60, 0], [40, 60, 0]], ['10.0 mm']],
  ['on the tissue behind, beside the other', lengthLines, 'inset', [[0, 10, 0], [40, 10, 0]], ['40.0 mm']],
  ['from tissue onto what covers it', lengthLines, 'inset', [[0, 40, 0], [0, 60, 0]], ['20.0 px']],
  ['the long axis first, however it was drawn', bidirectionalLines, 'ct', [[0, 0, 0], [3, 0, 0], [1, -8, 0], [1, 4, 0]], ['L: 12.0 mm', 'W: 3.00 mm']],
  ['nothing while the long axis is a single point', bidirectionalLines, 'ct', [[3, 0, 0], [3, 0, 0], [NaN, NaN, NaN], [NaN, NaN, NaN]], []],
  ['an angle', angleLines, 'ct', [[9, 0, 0], [0, 0, 0], [-2, 2, 0]], ['135 °']],
  ['an angle that is not finished', angleLines, 'ct', [[9, 0, 0], [0, 0, 0]], []],
  ['an angle without a second side', angleLines, 'ct', [[9, 0, 0], [0, 0, 0], [0, 0, 0]], ['NaN']],
  ['the acute angle between two lines', cobbLines, 'ct', [[0, 0, 0], [9, 0, 0], [9, 9, 0], [0, 18, 0]], ['45.0 °']],
])('%s', (_, linesOf, image, points, lines) => {
  expect(linesOf(drawn(...points), `imageId:${image}`)).toEqual(lines)
})

const rectangle = (width: number) => ({ points: [[0, 0, 0], [width, 0, 0], [width, 1, 0], [0, 1, 0]] as Point[], unit: 'mm' })
const figures = { mean: -0.04, stdDev: 12.25, min: -3.5, max: 1234.5, outline: rectangle(56.78), imageId: 'ct', modalityUnit: 'HU', isInColour: false }

test('a region in Hounsfield units, and in others', () => {
  expect(regionTexts(figures)).toEqual(['Mean: 0.0 HU', 'Area: 56.8 mm²', 'SD: 12.3 HU', 'Min/Max: -4 / 1235 HU'])
  expect(regionTexts({ ...figures, modalityUnit: 'Bq/ml' }).at(-1)).toBe('Min/Max: -3.5 / 1234.5 Bq/ml')
  expect(regionTexts({ ...figures, mean: 0.000712, stdDev: 0.0000304, min: 0, max: 0.0031, modalityUnit: 'mm2/s' })).toEqual([
    'Mean: 0.000712 mm2/s', 'Area: 56.8 mm²', 'SD: 0.0000304 mm2/s', 'Min/Max: 0.0 / 0.0031 mm2/s',
  ])
  expect(regionTexts({ ...figures, modalityUnit: '' }).at(-1)).toBe('Min/Max: -3.5 / 1234.5')
  expect(regionTexts({ ...figures, outline: rectangle(1e-12) })[1]).toBe('Area: 0 mm²')
  expect(regionTexts({ ...figures, isInColour: true })).toEqual(['Area: 56.8 mm²'])
  void i18n.changeLanguage('tr')
  expect(regionTexts({ ...figures, modalityUnit: 'raw', min: NaN })).toEqual([
    'Ort.: -0,04', 'Alan: 56,8 mm²', 'SS: 12,3', 'Min/Maks: — / 1234,5', 'Değerler ham pikseldir (HU değil).',
  ])
})

test('an area and a line drawn by hand follow the calibration of their series', () => {
  const square: Point[] = [[0, 0, 0], [10, 0, 0], [10, 10, 0], [0, 10, 0]]
  const texts = () => [
    regionTexts({ ...figures, imageId: 'bare', outline: toMeasure('bare', square) })[1],
    ...regionLines({ contour: { closed: false, polyline: square } }, 'imageId:bare'),
  ]
  expect(texts()).toEqual(['Area: 100 px²', '30.0 px'])
  startCalibration({ seriesUID: 'bare', holds: (imageId) => imageId === 'bare' })
  takeCalibrationLine({ metadata: { toolName: 'Length', referencedImageId: 'bare' }, data: drawn([0, 0, 0], [10, 0, 0]) } as unknown as Annotation)
  finishCalibration(20)
  expect(texts()).toEqual(['Area: 400 mm² †', '60.0 mm †'])
  forgetCalibrations()
})

test('a line drawn by hand has a length', () => {
  const contour = { closed: false, polyline: [[0, 0, 0], [0, 3, 0], [4, 3, 0]] as Point[] }
  void i18n.changeLanguage('tr')
  expect(regionLines({ contour }, 'imageId:ct')).toEqual(['7,00 mm'])
})
