/**
 * Reads where the image of a file lies in the patient, or each of its frames, and when each was taken. An enhanced file says
 * in one sequence what holds for all of its frames, and in another what holds for each.
 */
import { isPixelSize } from '../geometry/pixel-size.ts'
import { planeNormalFromIop } from '../geometry/slices/slice-plane.ts'
import { along, type Vector3 } from '../geometry/vectors.ts'
import type { FramePlace, InstanceRecord } from '../images/instance-record.ts'
import { eachItem, firstItem, type DicomDataSet } from './dicom-data-set.ts'
import { getFloat64, getNumber, getNumberArray, getString, getStringArray, getUint16Array, getUint32 } from './dicom-values.ts'

const FRAMES_TOGETHER = 0x52009229
export const FRAMES_ONE_BY_ONE = 0x52009230

const CONTENT = 0x00209111
const PLANE_POSITION = 0x00209113
const PLANE_ORIENTATION = 0x00209116
const ECHO = 0x00189114
const DIFFUSION = 0x00189117
const HEARTBEAT = 0x00189118
const TIME_POSITION = 0x00209310
const PIXEL_MEASURES = 0x00289110
const VALUE_TRANSFORMATION = 0x00289145

type Place = Omit<FramePlace, 'frame'>

/**
 * Leaves out the fields that have no value: up to two hundred thousand records cross to the pages, and each field takes
 * room.
 */
export function withoutMissing<T extends object>(record: T): T {
  const present: Partial<T> = {}
  for (const key in record) if (record[key] !== undefined) present[key] = record[key]
  return present as T
}

type Orientation = NonNullable<InstanceRecord['imageOrientationPatient']>

function numbers<List>(dataSet: DicomDataSet | undefined, tag: number, count: number): List | undefined {
  const values = dataSet && getNumberArray(dataSet, tag)
  return values && values.length >= count ? (values.slice(0, count) as List) : undefined
}

function rescaleIn(dataSet: DicomDataSet | undefined): InstanceRecord['rescale'] {
  const [intercept, slope] = [0x00281052, 0x00281053].map((tag) => dataSet && getNumber(dataSet, tag))
  // A slope of 0 would make all pixels the same.
  return slope === undefined && intercept === undefined ? undefined : [slope || 1, intercept ?? 0]
}

/** `holder` finds the data set in which the attributes of one kind stand. */
function geometryIn(holder: (kind: number) => DicomDataSet | undefined): Place {
  const measures = holder(PIXEL_MEASURES)
  const pixelSpacing = numbers<readonly [number, number]>(measures, 0x00280030, 2)
  return withoutMissing({
    imagePositionPatient: numbers<Vector3>(holder(PLANE_POSITION), 0x00200032, 3),
    imageOrientationPatient: numbers<Orientation>(holder(PLANE_ORIENTATION), 0x00200037, 6),
    pixelSpacing: pixelSpacing?.every(isPixelSize) ? pixelSpacing : undefined,
    sliceThickness: measures && getNumber(measures, 0x00180050),
    rescale: rescaleIn(holder(VALUE_TRANSFORMATION)),
  })
}

/** The time of day within a date with time. */
const timeOf = (text: string | undefined): string | undefined => /^\d{8}(\d{2,6}(?:\.\d{1,6})?)/.exec(text ?? '')?.[1]

function placeInGroups(groups: DicomDataSet): Place {
  const holder = (kind: number) => firstItem(groups, kind)
  const [content, heartbeat, time, echo, diffusion] = [CONTENT, HEARTBEAT, TIME_POSITION, ECHO, DIFFUSION].map(holder)
  return withoutMissing({
    ...geometryIn(holder),
    temporalPositionIdentifier: content && getUint32(content, 0x00209128),
    triggerTime: heartbeat && getFloat64(heartbeat, 0x00209153),
    frameReferenceTime: time && getFloat64(time, 0x0020930d),
    acquisitionTime: content && timeOf(getString(content, 0x00189074)),
    echoTime: echo && getFloat64(echo, 0x00189082),
    diffusionBValue: diffusion && getFloat64(diffusion, 0x00189087),
  })
}

const GRID_OFFSETS = 0x3004000c
const DETECTORS = 0x00540022
const SLICE_NUMBERS = 0x00540080
const SLICE_DISTANCE = 0x00180088

/** The slices of a dose, or of an uptake, follow each other along their normal. */
function placesAlongNormal(dataSet: DicomDataSet, plain: Place, frameCount: number): readonly Place[] {
  if (frameCount === 1) return []
  const isTomogram = getStringArray(dataSet, 0x00080008)?.some((type) => type.startsWith('RECON')) === true
  const detector = isTomogram ? firstItem(dataSet, DETECTORS) : undefined
  const first = { ...plain, ...(detector && geometryIn(() => detector)) }
  const { imagePositionPatient: position, imageOrientationPatient: orientation } = first
  const normal = orientation && planeNormalFromIop(orientation)
  if (!position || !normal) return []
  const distance = detector && getNumber(dataSet, SLICE_DISTANCE)
  const numbers = getUint16Array(dataSet, SLICE_NUMBERS)
  const slices = numbers.length > 0 ? numbers.map((number) => number - 1) : Array.from({ length: frameCount }, (_, frame) => frame)
  const offsets = getNumberArray(dataSet, GRID_OFFSETS) ?? (distance ? slices.map((slice) => slice * distance) : [])
  // Some doses tell heights in the patient instead of distances.
  const start = offsets[0] === position[2] ? position[2] : 0
  return offsets.map((offset) => ({ ...first, imagePositionPatient: along(position, [offset - start, normal]) }))
}

const isSame = (one: unknown, other: unknown): boolean => one === other || String(one) === String(other)

/** Whether the file may tell of places behind the bytes that were read of it. */
export function mayTellPlaces(dataSet: DicomDataSet): boolean {
  const together = firstItem(dataSet, FRAMES_TOGETHER)
  const [first, second] = eachItem(dataSet, FRAMES_ONE_BY_ONE)
  // The first description is whole once another one follows.
  return !second || [together, first].some((groups) => groups?.elements.has(PLANE_POSITION))
}

function describedPlaces(dataSet: DicomDataSet, ofAll: Place, frameCount: number): readonly Place[] {
  if (dataSet.elements.has(FRAMES_ONE_BY_ONE)) return Array.from(eachItem(dataSet, FRAMES_ONE_BY_ONE), placeInGroups)
  if (dataSet.elements.has(FRAMES_TOGETHER)) return Array.from({ length: frameCount }, () => ({}))
  return placesAlongNormal(dataSet, ofAll, frameCount)
}

/** Answers what all frames have in common and, where all have a place, what only holds for each. */
export function readPlaces(dataSet: DicomDataSet, frameCount: number): Place & Pick<InstanceRecord, 'frames'> {
  const together = firstItem(dataSet, FRAMES_TOGETHER)
  const ofAll: Place = { ...geometryIn(() => dataSet), ...(together && placeInGroups(together)) }
  const described = describedPlaces(dataSet, ofAll, frameCount)
  if (described.length < frameCount) return ofAll
  const places = described.slice(0, frameCount).map((own): Place => ({ ...ofAll, ...own }))
  const keys = Object.keys(Object.assign({}, ...places)) as (keyof Place)[]
  const differing = keys.filter((key) => places.some((place) => !isSame(place[key], places[0]![key])))
  const pick = (place: Place | undefined) => Object.fromEntries(differing.map((key) => [key, place?.[key]]))
  const arePlaced = places.every((place) => place.imagePositionPatient && place.imageOrientationPatient)
  return {
    ...places[0],
    ...pick(undefined),
    ...(frameCount > 1 && arePlaced && { frames: places.map((place, frame) => ({ frame, ...pick(place) })) }),
  }
}
