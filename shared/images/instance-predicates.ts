import type { InstanceKind, InstanceRecord, SeriesRowKind, StudyAttachmentKind } from './instance-record.ts'
import { capFrameCount } from '../settings/limits.ts'
import { remember } from '../remember.ts'

const PDF_SOP_CLASS_UID = '1.2.840.10008.5.1.4.1.1.104.1'
const PRESENTATION_STATE_SOP_CLASS_UID = '1.2.840.10008.5.1.4.1.1.11.1'
const KEY_OBJECT_SOP_CLASS_UID = '1.2.840.10008.5.1.4.1.1.88.59'

/** 12-lead, general and ambulatory ECG. */
const WAVEFORM_SOP_CLASS_UIDS: ReadonlySet<string> = new Set([
  '1.2.840.10008.5.1.4.1.1.9.1.1',
  '1.2.840.10008.5.1.4.1.1.9.1.2',
  '1.2.840.10008.5.1.4.1.1.9.1.3',
])

/** Basic text, enhanced, comprehensive, comprehensive 3D, mammography CAD, chest CAD, radiation dose. */
const REPORT_SOP_CLASS_UIDS: ReadonlySet<string> = new Set([
  '1.2.840.10008.5.1.4.1.1.88.11',
  '1.2.840.10008.5.1.4.1.1.88.22',
  '1.2.840.10008.5.1.4.1.1.88.33',
  '1.2.840.10008.5.1.4.1.1.88.34',
  '1.2.840.10008.5.1.4.1.1.88.50',
  '1.2.840.10008.5.1.4.1.1.88.65',
  '1.2.840.10008.5.1.4.1.1.88.67',
])

const VIDEO_TRANSFER_SYNTAX_PREFIX = '1.2.840.10008.1.2.4.'

/** DOC is not among them, since a scanned letter may be a picture. */
const NON_IMAGE_MODALITIES: ReadonlySet<string> = new Set(['PR', 'SR', 'KO'])
const IMAGE_MODALITIES: ReadonlySet<string> = new Set([
  'CT', 'MR', 'US', 'CR', 'DX', 'MG', 'PT', 'NM', 'XA', 'RF', 'SC', 'OT',
])

/** UIDs are padded to an even length with a NUL, which some writers leave in the value. */
export function cleanUid(uid: string | undefined): string {
  return uid === undefined ? '' : uid.replaceAll('\0', '').trim()
}

export const isEncapsulatedPdfSopClass = (uid?: string): boolean => cleanUid(uid) === PDF_SOP_CLASS_UID
export const isWaveformSopClass = (uid?: string): boolean => WAVEFORM_SOP_CLASS_UIDS.has(cleanUid(uid))
export const isReportSopClass = (uid?: string): boolean => REPORT_SOP_CLASS_UIDS.has(cleanUid(uid))
export const isPresentationStateSopClass = (uid?: string): boolean => cleanUid(uid) === PRESENTATION_STATE_SOP_CLASS_UID
export const isKeyObjectSopClass = (uid?: string): boolean => cleanUid(uid) === KEY_OBJECT_SOP_CLASS_UID

/** MPEG-2, MPEG-4 and HEVC. */
export function isVideoTransferSyntax(uid?: string): boolean {
  const clean = cleanUid(uid)
  if (!clean.startsWith(VIDEO_TRANSFER_SYNTAX_PREFIX)) return false
  return /^10[0-8]$/.test(clean.slice(VIDEO_TRANSFER_SYNTAX_PREFIX.length))
}

/** The kind of an object that is no image. An image has none. */
export function resolveInstanceKind(sopClassUID?: string, transferSyntaxUID?: string): InstanceKind | undefined {
  if (isEncapsulatedPdfSopClass(sopClassUID)) return 'document'
  if (isWaveformSopClass(sopClassUID)) return 'waveform'
  if (isReportSopClass(sopClassUID)) return 'report'
  if (isPresentationStateSopClass(sopClassUID)) return 'presentationState'
  if (isKeyObjectSopClass(sopClassUID)) return 'keyObject'
  // The class of an object does not tell a video: ultrasound may come as one, and an endoscopy as single pictures.
  return isVideoTransferSyntax(transferSyntaxUID) ? 'video' : undefined
}

function isSeriesRowKind(kind: InstanceKind | undefined): kind is SeriesRowKind {
  return kind === 'document' || kind === 'video' || kind === 'waveform' || kind === 'report'
}

export function isStudyAttachmentKind(kind: InstanceKind | undefined): kind is StudyAttachmentKind {
  return kind === 'presentationState' || kind === 'keyObject'
}

export function isNonImageKind(kind: InstanceKind | undefined): kind is InstanceKind {
  return isSeriesRowKind(kind) || isStudyAttachmentKind(kind)
}

export function isNonImageModality(modality: string | undefined): boolean {
  return modality !== undefined && NON_IMAGE_MODALITIES.has(modality.toUpperCase())
}

export function isLikelyImageInstance(instance: Pick<InstanceRecord, 'modality'>): boolean {
  return instance.modality !== undefined && IMAGE_MODALITIES.has(instance.modality.toUpperCase())
}

/** How many frames the viewer plays: at least 1, at most the frame limit. */
export function getInstanceFrameCount(instance: Pick<InstanceRecord, 'numberOfFrames'>): number {
  return capFrameCount(instance.numberOfFrames)
}

/** Whether the instance is an image that can be put on screen. */
export function isDisplayableInstance(instance: InstanceRecord): boolean {
  if (isNonImageKind(instance.kind) || isNonImageModality(instance.modality)) return false
  return instance.hasPixelData || getInstanceFrameCount(instance) > 1
}

export const pickDisplayableInstances = remember((instances: readonly InstanceRecord[]): readonly InstanceRecord[] =>
  instances.every(isDisplayableInstance) ? instances : instances.filter(isDisplayableInstance))

export function countDisplayableInstances(instances: readonly InstanceRecord[]): number {
  let count = 0
  for (const instance of instances) if (instance.seriesInstanceUID && isDisplayableInstance(instance)) count++
  return count
}

export function countDocumentInstances(instances: readonly InstanceRecord[]): number {
  let count = 0
  for (const instance of instances) if (instance.kind === 'document') count++
  return count
}
