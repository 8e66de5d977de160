/** A thread that moves the slices of a tilted series, one for each message. */
import type { Voxels } from '#shared/images/voxel-type.ts'
import { resampleSlice, type SliceToMove } from './resample-slice.ts'

export type TiltResampleRequest = SliceToMove & { readonly index: number }
export type TiltResampleReply = { readonly index: number; readonly voxels: Voxels }

// Errors are not caught here: the page hears of them and then moves the slice itself.
globalThis.onmessage = ({ data: { index, ...slice } }: MessageEvent<TiltResampleRequest>) => {
  const voxels = resampleSlice(slice)
  postMessage({ index, voxels } satisfies TiltResampleReply, { transfer: [voxels.buffer] })
}
