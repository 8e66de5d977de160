/**
 * Gives each frame of an enhanced file its own header. Such a file says in one sequence what holds for all of its frames,
 * and in another what holds for each: position, pixel size, rescale and window. Either may be missing. The toolkit would
 * read them only where both are there, and only in files of several frames. The views of a gamma camera get the sides that
 * their own detector saw, and slices computed from them their places.
 */
import { Enums, metaData } from '@cornerstonejs/metadata'
import { planeNormalFromIop } from '#shared/geometry/slices/slice-plane.ts'
import { along } from '#shared/geometry/vectors.ts'
import { numbersOf, type ImageHeader } from './header-values.ts'
import { frameIndexOf, type ImageId } from './image-id.ts'
import { firstItem } from './lookup-table.ts'

type NextProvider = (imageId: ImageId, header: ImageHeader | null, options: unknown) => unknown

/** Behind the toolkit's search for the header of the file, and before its own way of joining these sequences. */
const PRIORITY = { priority: 1000 }

/**
 * The sequences that describe frames, and what is taken from each. Makers add sequences of their own, and converters keep in one
 * what they found no place for. Those repeat attributes of the image from which a frame was made, which are no longer true.
 */
const GROUPS: readonly (readonly [sequence: string, keywords: readonly string[]])[] = [
  ['PlanePositionSequence', ['ImagePositionPatient']],
  ['PlaneOrientationSequence', ['ImageOrientationPatient']],
  ['PixelMeasuresSequence', ['PixelSpacing', 'SliceThickness']],
  ['PixelValueTransformationSequence', ['RescaleIntercept', 'RescaleSlope', 'RescaleType']],
  ['RealWorldValueMappingSequence', ['MeasurementUnitsCodeSequence']],
  // An angiogram states both of these for its frames alone.
  ['PatientOrientationInFrameSequence', ['PatientOrientation']],
  ['FramePixelDataPropertiesSequence', ['ImagerPixelSpacing']],
  ['FrameVOILUTSequence', ['WindowCenter', 'WindowWidth', 'VOILUTFunction', 'VOILUTSequence']],
]

function attributesIn(groups: ImageHeader = {}): ImageHeader {
  const found = GROUPS.flatMap(([sequence, keywords]) => {
    const group = firstItem(groups[sequence])
    return keywords.filter((keyword) => group?.[keyword] !== undefined).map((keyword) => [keyword, group![keyword]] as const)
  })
  return Object.fromEntries(found)
}

function headerOfFrame(file: ImageHeader, frame: number): ImageHeader {
  const { SharedFunctionalGroupsSequence: ofAll, PerFrameFunctionalGroupsSequence: ofEach } = file
  // A sequence of a single item is that item.
  const own = Array.isArray(ofEach) ? ofEach[frame] : frame === 0 ? ofEach : undefined
  return Object.assign(Object.create(file), attributesIn(firstItem(ofAll)), attributesIn(firstItem(own))) as ImageHeader
}

/** The first value that is not empty. */
const stated = (keyword: string, ...headers: readonly (ImageHeader | undefined)[]): unknown =>
  headers.find((header) => numbersOf(header?.[keyword]).length > 0)?.[keyword]

/**
 * The detectors of a gamma camera stand on different sides of the patient. The toolkit would give all frames the sides that the first one
 * saw, so that the liver, seen from behind, would lie under the letter L. A detector that goes round the patient sees other sides in each
 * frame, and the file states only those of the first.
 */
function headerOfView(file: ImageHeader, detectors: readonly ImageHeader[], frame: number): ImageHeader {
  const isTurning = /TOMO/.test(String(file.ImageType))
  const isAlone = detectors.length === 1
  const detector = isTurning ? undefined : detectors[(numbersOf(file.DetectorVector)[frame] ?? (isAlone ? 1 : 0)) - 1]
  // What the file says of all frames holds only for one view.
  const ofAll = detector && isAlone ? file : {}
  const ImageOrientationPatient = stated('ImageOrientationPatient', detector, ofAll)
  return Object.assign(Object.create(file), { ImageOrientationPatient, PatientOrientation: ofAll.PatientOrientation }) as ImageHeader
}

/**
 * Slices that were computed from such views follow each other along their normal. Where there is a volume for each part of the heartbeat,
 * the file numbers the slices of each anew, while the toolkit would place one volume behind the other.
 */
function headerOfSlice(file: ImageHeader, [detector]: readonly ImageHeader[], frame: number): ImageHeader {
  const ImageOrientationPatient = stated('ImageOrientationPatient', detector, file)
  const [x, y, z] = numbersOf(stated('ImagePositionPatient', detector, file))
  const normal = planeNormalFromIop(numbersOf(ImageOrientationPatient))
  const [distance] = numbersOf(file.SpacingBetweenSlices)
  const slices = numbersOf(file.SliceVector)
  // A file of one slice states the place of that one.
  const index = slices.length > 1 ? slices[frame]! - 1 : frame
  const isPlaced = z !== undefined && normal !== undefined && distance !== undefined
  const place = isPlaced ? along([x!, y!, z], [index * distance, normal]) : undefined
  return Object.assign(Object.create(file), { ImageOrientationPatient, ImagePositionPatient: place }) as ImageHeader
}

function frameHeaderProvider(next: NextProvider, imageId: ImageId, file: ImageHeader | null, options: unknown): unknown {
  const isEnhanced = file?.SharedFunctionalGroupsSequence || file?.PerFrameFunctionalGroupsSequence
  if (isEnhanced) return headerOfFrame(file!, frameIndexOf(imageId))
  const detectors = [file?.DetectorInformationSequence as ImageHeader | readonly ImageHeader[] ?? []].flat()
  if (!file || detectors.length === 0) return next(imageId, file, options)
  return (/RECON/.test(String(file.ImageType)) ? headerOfSlice : headerOfView)(file, detectors, frameIndexOf(imageId))
}

/** Makes the toolkit ask here for the header of a frame. A second call changes nothing. */
export function registerFrameHeaders(): void {
  metaData.addTypedProvider(Enums.MetadataModules.INSTANCE, frameHeaderProvider as never, PRIORITY)
}
