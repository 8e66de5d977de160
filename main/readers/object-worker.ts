/** A thread that takes one object apart and ends. What of the answer is part of the file goes back without being copied. */
import { parentPort, workerData } from 'node:worker_threads'
import { EXTRACTORS, type ObjectChannel } from './extract-object.ts'

/** Given by the host. */
export type ExtractionOrder = { readonly channel: ObjectChannel; readonly bytes: Uint8Array<SharedArrayBuffer> }

const { channel, bytes } = workerData as ExtractionOrder
parentPort?.postMessage(await EXTRACTORS[channel](bytes))
