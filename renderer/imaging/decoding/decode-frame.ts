/** Decodes one frame, from its bytes in the file to pixels that can be shown. */
import type { Voxels } from '#shared/images/voxel-type.ts'
import type { Palette } from '../headers/lookup-table.ts'
import type { ModalityMapping } from '../headers/modality-mapping.ts'
import { rgbOfColour, rgbOfPalette } from './eight-bit-colours.ts'
import type { FrameLayout } from './frame-layout.ts'
import { greyValues } from './grey-values.ts'
import { interleaved, nativeSamples, type Samples } from './native-samples.ts'
import { hasMoreDigits, storedValues, type StoredValues } from './stored-values.ts'
import { UnreadableImageError } from './unreadable-image.ts'

export type FrameTask = {
  /** The bytes of this frame alone. */
  readonly bytes: Uint8Array<ArrayBuffer>
  /** Where the frame begins in the first byte: frames of single bits follow each other without a gap. */
  readonly firstBit?: number
  /** The transfer syntax. Absent where the frame is not compressed. */
  readonly compression?: string
  readonly layout: FrameLayout
  readonly mapping: ModalityMapping
  readonly palette?: Palette
}

export type DecodedFrame = {
  /** Values of the modality. In a colour image, red, green and blue side by side. */
  readonly pixels: Voxels
  readonly min: number
  readonly max: number
  /** The stored values, where they cannot be computed back: a table has mapped them to the pixels, or they have more digits than these. */
  readonly stored?: StoredValues
}

type FrameSamples = { readonly samples: Samples; readonly layout: FrameLayout; readonly isRgb?: boolean }

async function samplesOf({ bytes, firstBit, compression, layout }: FrameTask): Promise<FrameSamples> {
  if (compression) {
    // The decoders are loaded only when an image needs them; most images do not.
    const { codestreamSamples, packsBytes, unpackedBytes } = await import('./compressed-samples.ts')
    if (!packsBytes(compression)) return codestreamSamples(bytes, compression, layout)
    return { samples: nativeSamples(await unpackedBytes(bytes, compression, layout), layout), layout }
  }
  const samples = nativeSamples(bytes, layout, firstBit)
  return { samples: layout.isPlanar && !layout.isHalved ? interleaved(samples, layout.samplesPerPixel) : samples, layout }
}

export async function decodeFrame(task: FrameTask): Promise<DecodedFrame> {
  const { mapping, palette } = task
  const { samples, layout, isRgb = false } = await samplesOf(task)
  const stored = storedValues(samples, layout)
  if (layout.photometric === 'PALETTE COLOR') {
    if (!palette) throw new UnreadableImageError('unsupported', 'A palette that is missing, or in segments')
    return { pixels: rgbOfPalette(stored, palette), min: 0, max: 255 }
  }
  if (layout.samplesPerPixel > 1) return { pixels: rgbOfColour(stored, layout, isRgb), min: 0, max: 255 }
  if (mapping.table) return { ...greyValues(stored, layout, mapping), stored }
  // The pixels may take the memory of the stored values.
  const exact = hasMoreDigits(stored) ? stored.slice() : undefined
  return { ...greyValues(stored, layout, mapping), ...(exact && { stored: exact }) }
}
