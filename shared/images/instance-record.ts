import type { Vector3 } from '../geometry/vectors.ts'
import type { InstanceKind } from './object-kinds.ts'

/** What a record tells of one frame of its file, besides what all frames have in common. */
export type FramePlace = {
  /** The number of the frame in its file, counted from 0. */
  readonly frame: number
} & Pick<
  InstanceRecord,
  | 'imagePositionPatient' | 'imageOrientationPatient' | 'pixelSpacing' | 'sliceThickness'
  | 'rescale' | 'temporalPositionIdentifier' | 'triggerTime' | 'frameReferenceTime' | 'acquisitionTime' | 'echoTime' | 'diffusionBValue'
>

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
  /** As declared in the file. `getInstanceFrameCount` answers how many the record stands for. */
  readonly numberOfFrames?: number
  /** How many frames the file has room for. Only present where it declares more. */
  readonly framesHeld?: number
  /**
   * The frames for which the record stands, in the order in which they are shown. Absent where they have no places of their
   * own: then it stands for all of them.
   */
  readonly frames?: readonly FramePlace[]
  /** Where the file stands among those into which one long image was cut, counted from 1. */
  readonly numberInConcatenation?: number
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
  /** What makes the stored values those of the modality. Absent where the file does not say, and the stored values are these. */
  readonly rescale?: readonly [slope: number, intercept: number]
  readonly rows?: number
  readonly columns?: number
  readonly bitsAllocated?: number
  readonly isInColour?: true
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
  /** Only where a tracer was looked at again on a later day of its study. */
  readonly acquisitionDate?: string
  readonly acquisitionTime?: string
  readonly contentTime?: string
  readonly triggerTime?: number
  readonly frameReferenceTime?: number
  readonly echoTime?: number
  readonly diffusionBValue?: number
  /** What an MR scanner calls the way in which it took the image, such as "*ep_b800t". */
  readonly sequenceName?: string
}
