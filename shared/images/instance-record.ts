import type { Vector3 } from '../geometry/vectors.ts'
import type { InstanceKind } from './object-kinds.ts'

/** One indexed DICOM file, read from its header without its pixel data. */
export type InstanceRecord = {
  readonly filePath: string
  readonly patientName?: string
  readonly patientId?: string
  readonly patientBirthDate?: string
  readonly patientSex?: string
  readonly studyInstanceUID?: string
  readonly seriesInstanceUID?: string
  readonly sopInstanceUID?: string
  readonly studyDate?: string
  readonly studyTime?: string
  readonly accessionNumber?: string
  readonly institutionName?: string
  readonly modality?: string
  readonly studyDescription?: string
  readonly seriesDescription?: string
  readonly imageType?: readonly string[]
  readonly angioFlag?: true
  readonly seriesNumber?: number
  readonly instanceNumber?: number
  /** As declared in the file; `getInstanceFrameCount` answers the capped count. */
  readonly numberOfFrames?: number
  readonly frameCountTruncated?: true
  readonly frameOfReferenceUID?: string
  readonly imagePositionPatient?: Vector3
  /** Row direction, then column direction. */
  readonly imageOrientationPatient?: readonly [number, number, number, number, number, number]
  readonly gantryDetectorTilt?: number
  readonly sliceLocation?: number
  readonly sliceThickness?: number
  /** Row spacing, column spacing, in mm. */
  readonly pixelSpacing?: readonly [number, number]
  readonly rows?: number
  readonly columns?: number
  readonly bitsAllocated?: number
  readonly sopClassUID?: string
  readonly transferSyntaxUID?: string
  /** The kind of an object that is no image. */
  readonly kind?: InstanceKind
  readonly hasPixelData: boolean
  /** The file ends before its pixels do, or its header could not be read. */
  readonly isDamaged?: true
  readonly directoryRecordOrder?: number
  /** Set while only a DICOMDIR has told of the file and its own header has not been read. */
  readonly isUnread?: true
  readonly temporalPositionIdentifier?: number
  readonly numberOfTemporalPositions?: number
  readonly acquisitionTime?: string
  readonly contentTime?: string
  readonly triggerTime?: number
  readonly frameReferenceTime?: number
}
