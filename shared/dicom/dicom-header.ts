/** Makes the instance record of a file from its header. */
import { DOUBLE_PIXEL_DATA, firstItem, FLOAT_PIXEL_DATA, PIXEL_DATA, type DicomDataSet } from './dicom-data-set.ts'
import { getNumber, getNumberArray, getString, getStringArray, getUint16 } from './dicom-values.ts'
import { isNonImageKind, resolveInstanceKind } from '../images/instance-predicates.ts'
import type { InstanceRecord } from '../images/instance-record.ts'
import type { Vector3 } from '../geometry/vectors.ts'
import { wasFrameCountTruncated } from '../settings/limits.ts'

/** The elements that can hold pixels. An image has one of them. */
const PIXEL_ELEMENTS = [PIXEL_DATA, FLOAT_PIXEL_DATA, DOUBLE_PIXEL_DATA]

const NUMBER_OF_FRAMES = 0x00280008
const FRAMES_TOGETHER = 0x52009229
export const FRAMES_ONE_BY_ONE = 0x52009230
const PLANE_POSITION = 0x00209113
const PLANE_ORIENTATION = 0x00209116
const PIXEL_MEASURES = 0x00289110

export const hasSeveralFrames = (dataSet: DicomDataSet): boolean => (getNumber(dataSet, NUMBER_OF_FRAMES) ?? 1) > 1

/**
 * Where the attributes of this kind stand. An enhanced file has them in a sequence, for all of its frames or for each one;
 * any other file has them among the rest. What only holds for one of several frames is not in the record.
 */
function holderOf(dataSet: DicomDataSet, kind: number): DicomDataSet {
  for (const frames of hasSeveralFrames(dataSet) ? [FRAMES_TOGETHER] : [FRAMES_ONE_BY_ONE, FRAMES_TOGETHER]) {
    const item = firstItem(dataSet, frames)
    const holder = item && firstItem(item, kind)
    if (holder) return holder
  }
  return dataSet
}

type Orientation = NonNullable<InstanceRecord['imageOrientationPatient']>

/** Makes the record of a file from its header. Answers undefined if the file does not name its study and its series. */
export function buildInstanceFromDataSet(filePath: string, dataSet: DicomDataSet): InstanceRecord | undefined {
  const text = (tag: number): string | undefined => getString(dataSet, tag)
  const number = (tag: number): number | undefined => getNumber(dataSet, tag)
  const numbers = (holder: DicomDataSet, tag: number, count: number): number[] | undefined => {
    const values = getNumberArray(holder, tag)
    return values && values.length >= count ? values.slice(0, count) : undefined
  }

  const studyInstanceUID = text(0x0020000d)
  const seriesInstanceUID = text(0x0020000e)
  if (studyInstanceUID === undefined || seriesInstanceUID === undefined) return undefined

  const sopClassUID = text(0x00080016)
  const transferSyntaxUID = text(0x00020010)
  const kind = resolveInstanceKind(sopClassUID, transferSyntaxUID)
  const numberOfFrames = number(NUMBER_OF_FRAMES)
  const pixelMeasures = holderOf(dataSet, PIXEL_MEASURES)

  return withoutMissing({
    filePath,
    patientName: text(0x00100010),
    patientId: text(0x00100020),
    patientBirthDate: text(0x00100030),
    patientSex: text(0x00100040),
    studyInstanceUID,
    seriesInstanceUID,
    sopInstanceUID: text(0x00080018),
    studyDate: text(0x00080020),
    studyTime: text(0x00080030),
    accessionNumber: text(0x00080050),
    institutionName: text(0x00080080),
    modality: text(0x00080060),
    studyDescription: text(0x00081030),
    seriesDescription: text(0x0008103e),
    imageType: getStringArray(dataSet, 0x00080008),
    angioFlag: text(0x00180025)?.toUpperCase() === 'Y' ? true : undefined,
    seriesNumber: number(0x00200011),
    instanceNumber: number(0x00200013),
    numberOfFrames,
    frameCountTruncated: wasFrameCountTruncated(numberOfFrames) ? true : undefined,
    frameOfReferenceUID: text(0x00200052),
    imagePositionPatient: numbers(holderOf(dataSet, PLANE_POSITION), 0x00200032, 3) as unknown as Vector3 | undefined,
    imageOrientationPatient: numbers(holderOf(dataSet, PLANE_ORIENTATION), 0x00200037, 6) as unknown as Orientation | undefined,
    gantryDetectorTilt: number(0x00181120),
    sliceLocation: number(0x00201041),
    sliceThickness: getNumber(pixelMeasures, 0x00180050),
    pixelSpacing: numbers(pixelMeasures, 0x00280030, 2) as unknown as readonly [number, number] | undefined,
    rows: getUint16(dataSet, 0x00280010),
    columns: getUint16(dataSet, 0x00280011),
    bitsAllocated: getUint16(dataSet, 0x00280100),
    sopClassUID,
    transferSyntaxUID,
    kind,
    hasPixelData: !isNonImageKind(kind) && PIXEL_ELEMENTS.some((tag) => dataSet.elements.has(tag)),
    temporalPositionIdentifier: number(0x00200100),
    numberOfTemporalPositions: number(0x00200105),
    acquisitionTime: text(0x00080032),
    contentTime: text(0x00080033),
    triggerTime: number(0x00181060),
    frameReferenceTime: number(0x00541300),
  })
}

/**
 * Leaves out the fields that have no value: up to two hundred thousand records cross to the pages, and each field takes
 * room.
 */
function withoutMissing<T extends object>(record: T): T {
  const present: Partial<T> = {}
  for (const key in record) if (record[key] !== undefined) present[key] = record[key]
  return present as T
}
