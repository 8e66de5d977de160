/** Makes the instance record of a file from its header. */
import { DOUBLE_PIXEL_DATA, FLOAT_PIXEL_DATA, PIXEL_DATA, type DicomDataSet } from './dicom-data-set.ts'
import { getFloat64, getNumber, getString, getStringArray, getUint16 } from './dicom-values.ts'
import { readPlaces, withoutMissing } from './frame-places.ts'
import { isNonImageKind, resolveInstanceKind } from '../images/instance-predicates.ts'
import type { InstanceRecord } from '../images/instance-record.ts'
import { isNuclear } from '../images/modality.ts'
import { capFrameCount, wasFrameCountTruncated } from '../settings/limits.ts'

/** The elements that can hold pixels. An image has one of them. */
const PIXEL_ELEMENTS = [PIXEL_DATA, FLOAT_PIXEL_DATA, DOUBLE_PIXEL_DATA]

const NUMBER_OF_FRAMES = 0x00280008

/** Makes the record of a file from its header. Answers undefined if the file does not name its study and its series. */
export function buildInstanceFromDataSet(filePath: string, dataSet: DicomDataSet): InstanceRecord | undefined {
  const text = (tag: number): string | undefined => getString(dataSet, tag)
  const number = (tag: number): number | undefined => getNumber(dataSet, tag)

  const studyInstanceUID = text(0x0020000d)
  const seriesInstanceUID = text(0x0020000e)
  if (studyInstanceUID === undefined || seriesInstanceUID === undefined) return undefined

  const sopClassUID = text(0x00080016)
  const transferSyntaxUID = text(0x00020010)
  const kind = resolveInstanceKind(sopClassUID, transferSyntaxUID)
  const numberOfFrames = number(NUMBER_OF_FRAMES)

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
    gantryDetectorTilt: number(0x00181120),
    sliceLocation: number(0x00201041),
    rows: getUint16(dataSet, 0x00280010),
    columns: getUint16(dataSet, 0x00280011),
    bitsAllocated: getUint16(dataSet, 0x00280100),
    isInColour: (getUint16(dataSet, 0x00280002) ?? 1) > 1 || text(0x00280004)?.toUpperCase() === 'PALETTE COLOR' ? true : undefined,
    sopClassUID,
    transferSyntaxUID,
    kind,
    hasPixelData: !isNonImageKind(kind) && PIXEL_ELEMENTS.some((tag) => dataSet.elements.has(tag)),
    temporalPositionIdentifier: number(0x00200100),
    numberOfTemporalPositions: number(0x00200105),
    acquisitionDate: acquisitionDateOf(text),
    acquisitionTime: text(0x00080032),
    contentTime: text(0x00080033),
    triggerTime: number(0x00181060),
    frameReferenceTime: number(0x00541300),
    echoTime: number(0x00180081),
    diffusionBValue: getFloat64(dataSet, 0x00189087),
    sequenceName: text(0x00180024),
    numberInConcatenation: getUint16(dataSet, 0x00209162),
    ...readPlaces(dataSet, capFrameCount(numberOfFrames)),
  })
}

/** A gamma camera looks at one tracer for days, all in one study. Elsewhere the date may be that on which an old film was scanned. */
function acquisitionDateOf(text: (tag: number) => string | undefined): string | undefined {
  const date = text(0x00080022)
  return isNuclear(text(0x00080060)) && date !== text(0x00080020) ? date : undefined
}
