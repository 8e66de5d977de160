/** Makes the images of a centre line: two strips along it, and the cross-section at one of its points. */
import { along, scaled, type Vector3 } from '#shared/geometry/vectors.ts'
import { placeInPatient } from '#shared/geometry/volume-grid.ts'
import { framesOfLine, isSuperiorFirst, type PlacedFrame } from '../line/frame.ts'
import { resamplePolyline } from '../line/resample.ts'
import type { CprBundle, CprImage } from './cpr-image.ts'
import { sampleVolumeTrilinear, type CprVolume } from './sample-volume.ts'

const LEAST_STEP_MM = 0.25
const CPR_MM_PER_SAMPLE = 0.4
const CPR_SAMPLES_ACROSS_MIN = 192
const CPR_SAMPLES_ACROSS_MAX = 512
/** The width of the strips, with the centre line in the middle. */
const WIDTH_MM = { coronal: 140, sagittal: 120 }
const CROSS_SECTION_MM = 140
const CROSS_SECTION_SAMPLES = 192

const getVolumeStepMm = ({ grid }: CprVolume): number => Math.max(LEAST_STEP_MM, Math.min(...grid.spacing))

function samplesAcrossForWidth(widthMm: number): number {
  return Math.min(CPR_SAMPLES_ACROSS_MAX, Math.max(CPR_SAMPLES_ACROSS_MIN, Math.ceil(widthMm / CPR_MM_PER_SAMPLE) + 1))
}

type Across = {
  readonly image: CprImage
  /** The width of the image. */
  readonly widthMm: number
}

/** Samples one row, with the point of the line in its middle. */
function sampleRow(volume: CprVolume, { image, widthMm }: Across, row: number, point: Vector3, direction: Vector3): void {
  const step = scaled(direction, image.spacingAcrossMm)
  const start = along(point, [-widthMm / 2, direction])
  sampleVolumeTrilinear(volume, { start, step, count: image.width }, image.data, row * image.width)
}

function emptyStrip(widthMm: number, height: number, spacingAlongMm: number, superiorFirst: boolean): Across {
  const width = samplesAcrossForWidth(widthMm)
  const data = new Float32Array(width * height)
  return { widthMm, image: { width, height, spacingAlongMm, spacingAcrossMm: widthMm / (width - 1), data, superiorFirst } }
}

function copyRow({ width, data }: CprImage, from: number, to: number): void {
  data.copyWithin(to * width, from * width, (from + 1) * width)
}

/**
 * The line is as it was drawn on the reference views. These are askew where the gantry was tilted, but the images made here
 * are true to size. With a `coarseness` of 2 only every second row is sampled and then shown twice. Answers null for a line
 * without a length.
 */
export function generateCprBundle(volume: CprVolume, line: readonly Vector3[], coarseness = 1): CprBundle | null {
  const step = getVolumeStepMm(volume)
  const polyline = resamplePolyline(line.map((point) => placeInPatient(volume.grid, point)), step)
  if (polyline.length < 2) return null
  const superiorFirst = isSuperiorFirst(polyline)
  const frames = framesOfLine(polyline, superiorFirst)
  const [coronal, sagittal] = ([WIDTH_MM.coronal, WIDTH_MM.sagittal] as const).map((widthMm) =>
    emptyStrip(widthMm, polyline.length, step, superiorFirst),
  ) as [Across, Across]
  const rowOf = (index: number) => (superiorFirst ? index : polyline.length - 1 - index)
  for (const [index, point] of polyline.entries()) {
    const row = rowOf(index)
    const sampled = index - (index % coarseness)
    if (sampled !== index) {
      for (const { image } of [coronal, sagittal]) copyRow(image, rowOf(sampled), row)
      continue
    }
    const { lateral, posterior } = frames[index]!
    sampleRow(volume, coronal, row, point, lateral)
    sampleRow(volume, sagittal, row, point, posterior)
  }
  return { coronal: coronal.image, sagittal: sagittal.image, polyline, frames }
}

/** A position before or behind the line gets the frame of the nearest end. */
export function frameAtPosition({ polyline, frames }: CprBundle, position: number): PlacedFrame & { readonly point: Vector3 } {
  const index = Math.min(polyline.length - 1, Math.max(0, Math.round(position)))
  return { point: polyline[index]!, ...frames[index]! }
}

export function sampleCprCrossSection(volume: CprVolume, bundle: CprBundle, position: number): CprImage {
  const { point, lateral, posterior } = frameAtPosition(bundle, position)
  const [size, spacing] = [CROSS_SECTION_SAMPLES, CROSS_SECTION_MM / (CROSS_SECTION_SAMPLES - 1)]
  const image: CprImage = { width: size, height: size, spacingAlongMm: spacing, spacingAcrossMm: spacing, data: new Float32Array(size * size) }
  for (let row = 0; row < size; row++) {
    sampleRow(volume, { image, widthMm: CROSS_SECTION_MM }, row, along(point, [row * spacing - CROSS_SECTION_MM / 2, posterior]), lateral)
  }
  return image
}
