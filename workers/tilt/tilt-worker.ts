/** A thread that moves slices of a tilted series: it gets one after the other and answers each with its new voxels. */
import type { Voxels } from '#shared/images/voxel-type.ts'
import { resampleSlice, type SliceToMove } from './resample-slice.ts'

export type TiltResampleRequest = SliceToMove & { readonly index: number }
export type TiltResampleReply = { readonly index: number; readonly voxels: Voxels }

// An error ends in the page, which hears of it and tries the slice itself.
globalThis.onmessage = ({ data: { index, ...slice } }: MessageEvent<TiltResampleRequest>) => {
  const voxels = resampleSlice(slice)
  postMessage({ index, voxels } satisfies TiltResampleReply, { transfer: [voxels.buffer] })
}
