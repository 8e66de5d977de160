/** The exams that the pictures show, written as files for the program to open. */
import { makeDicom, type Attributes } from '../../tests/dicom/make-dicom.ts'
import { writeFiles } from '../../tests/dicom/write-files.ts'
import { BACK, HEAD, type Body, type Scanner } from './phantom.ts'
import { hills } from './shapes.ts'

type Plane = keyof typeof ORIENTATIONS

type Series = {
  readonly body: Body
  readonly scanner: Scanner
  readonly name: string
  readonly plane?: Plane
  /** The distance between two pixels. */
  readonly mm: number
  readonly sliceMm: number
  /** The first pixel of the first slice, in the coordinates of the phantom. */
  readonly from: readonly [x: number, y: number, z: number]
  readonly size: readonly [columns: number, rows: number, slices: number]
  readonly window: readonly [centre: number, width: number]
}

export const HEAD_CT: Series = {
  body: HEAD, scanner: 'CT', name: 'Head', mm: 0.9, sliceMm: 1.5, from: [-115, -122, -128], size: [256, 256, 142], window: [40, 90],
}
const HEAD_MR: Series = {
  body: HEAD, scanner: 'MR', name: 'Axial', mm: 1.2, sliceMm: 1.6, from: [-115, -122, -126], size: [192, 192, 130], window: [450, 900],
}
const HEAD_MR_SIDE: Series = {
  body: HEAD, scanner: 'MR', name: 'Sagittal', plane: 'sagittal', mm: 1.2, sliceMm: 4, from: [-48, -122, 90], size: [192, 180, 25], window: [450, 900],
}
const HEAD_MR_FRONT: Series = {
  body: HEAD, scanner: 'MR', name: 'Coronal', plane: 'coronal', mm: 1.2, sliceMm: 4, from: [-115, -54, 90], size: [192, 180, 35], window: [450, 900],
}
const BACK_CT: Series = {
  body: BACK, scanner: 'CT', name: 'Spine', mm: 1.3, sliceMm: 2, from: [-130, -104, -150], size: [200, 160, 150], window: [60, 500],
}

/** Each exam is a folder of this name with the series of one study. */
const EXAMS = { head: [HEAD_CT], heads: [HEAD_CT, HEAD_MR, HEAD_MR_SIDE, HEAD_MR_FRONT], mr: [HEAD_MR], back: [BACK_CT] } as const
export type ExamName = keyof typeof EXAMS

/** The directions in the patient, in which the next column, the next row and the next slice lie. */
const ORIENTATIONS = {
  axial: [[1, 0, 0], [0, 1, 0], [0, 0, 1]],
  sagittal: [[0, 1, 0], [0, 0, -1], [1, 0, 0]],
  coronal: [[1, 0, 0], [0, 0, -1], [0, 1, 0]],
} as const
const NOISE = { CT: 14, MR: 40 } as const
const IDS = { CT: '1.2.840.10008.5.1.4.1.1.2', MR: '1.2.840.10008.5.1.4.1.1.4' } as const

function imagesOf(series: Series, number: number): [string, Buffer][] {
  const { scanner, plane = 'axial', mm, sliceMm, from, size: [Columns, Rows, slices], window: [WindowCenter, WindowWidth] } = series
  const [across, down, through] = ORIENTATIONS[plane]
  const valueAt = series.body(scanner)
  const shift = scanner === 'CT' ? 1024 : 0
  return Array.from({ length: slices }, (_, slice) => {
    const at = (column: number, row: number) => {
      const along = (axis: 0 | 1 | 2) => from[axis] + mm * (column * across[axis] + row * down[axis]) + sliceMm * slice * through[axis]
      return [along(0), along(1), along(2)] as const
    }
    const attributes: Attributes = {
      SOPClassUID: IDS[scanner], Modality: scanner, PatientName: 'Sample^Phantom', PatientID: 'PHANTOM', StudyDate: '20260105',
      StudyDescription: series.body === BACK ? 'Back' : 'Head', SeriesNumber: number, SeriesDescription: series.name, InstanceNumber: slice + 1,
      FrameOfReferenceUID: '1.2.826.0.1.3680043.10.1.9', Rows, Columns, PixelSpacing: [mm, mm], SliceThickness: sliceMm,
      ImageOrientationPatient: [...across, ...down], ImagePositionPatient: at(0, 0),
      WindowCenter, WindowWidth, ...(scanner === 'CT' && { RescaleIntercept: -shift, RescaleSlope: 1, RescaleType: 'HU' }),
    }
    // Without the noise of a scanner an image looks drawn, and the range that is proposed for a lesion leaves its rim out.
    const noise = (column: number, row: number) => NOISE[scanner] * hills(column / 1.3, row / 1.3, slice * 3.7)
    const pixel = (column: number, row: number) => Math.max(0, shift + valueAt(...at(column, row)) + noise(column, row))
    return [`${number} ${series.name}/${slice + 1}.dcm`, makeDicom(attributes, { pixel })]
  })
}

export const writeExam = (folder: string, exam: ExamName) =>
  writeFiles(folder, Object.fromEntries(EXAMS[exam].flatMap((series, index) => imagesOf(series, index + 1))))
