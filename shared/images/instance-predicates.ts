import type { InstanceRecord } from './instance-record.ts'
import { OBJECT_KINDS, type InstanceKind, type StudyAttachmentKind } from './object-kinds.ts'
import { capFrameCount } from '../settings/limits.ts'
import { remember } from '../remember.ts'

const KIND_OF_SOP_CLASS: ReadonlyMap<string, InstanceKind> = new Map(
  (Object.keys(OBJECT_KINDS) as InstanceKind[]).flatMap((kind) => OBJECT_KINDS[kind].sopClassUIDs.map((uid) => [uid, kind] as const)),
)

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

export const kindOfSopClass = (uid?: string): InstanceKind | undefined => KIND_OF_SOP_CLASS.get(cleanUid(uid))

/** MPEG-2, MPEG-4 and HEVC. */
export function isVideoTransferSyntax(uid?: string): boolean {
  const clean = cleanUid(uid)
  if (!clean.startsWith(VIDEO_TRANSFER_SYNTAX_PREFIX)) return false
  return /^10[0-8]$/.test(clean.slice(VIDEO_TRANSFER_SYNTAX_PREFIX.length))
}

/** The kind of an object that is no image. An image has none. */
export function resolveInstanceKind(sopClassUID?: string, transferSyntaxUID?: string): InstanceKind | undefined {
  return kindOfSopClass(sopClassUID) ?? (isVideoTransferSyntax(transferSyntaxUID) ? 'video' : undefined)
}

export function isStudyAttachmentKind(kind: InstanceKind | undefined): kind is StudyAttachmentKind {
  return kind !== undefined && OBJECT_KINDS[kind].listedAs === 'attachment'
}

export const isNonImageKind = (kind: InstanceKind | undefined): kind is InstanceKind => kind !== undefined

export function isNonImageModality(modality: string | undefined): boolean {
  return modality !== undefined && NON_IMAGE_MODALITIES.has(modality.toUpperCase())
}

export function isLikelyImageInstance(instance: Pick<InstanceRecord, 'modality'>): boolean {
  return instance.modality !== undefined && IMAGE_MODALITIES.has(instance.modality.toUpperCase())
}

type DeclaredFrames = Pick<InstanceRecord, 'numberOfFrames' | 'framesHeld'>

/** How many frames of the file the viewer shows: at least 1, at most the frame limit. */
export const framesInFile = ({ numberOfFrames, framesHeld = Infinity }: DeclaredFrames): number =>
  Math.max(1, Math.min(capFrameCount(numberOfFrames), framesHeld))

/** How many frames the files declare and do not hold. They are not among the images of the series. */
export const countMissingFrames = remember((records: readonly DeclaredFrames[]): number => {
  let count = 0
  for (const record of records) if (record.framesHeld !== undefined) count += capFrameCount(record.numberOfFrames) - framesInFile(record)
  return count
})

/** How many frames the viewer shows for the record. */
export const getInstanceFrameCount = (record: DeclaredFrames & Pick<InstanceRecord, 'frames'>): number =>
  record.frames?.length ?? framesInFile(record)

/** Whether the file holds other images too, so that its UID does not identify a single one. */
export const sharesFile = (record: DeclaredFrames): boolean => framesInFile(record) > 1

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
