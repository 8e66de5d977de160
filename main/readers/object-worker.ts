/** A thread that reads one object and ends. The file lies in shared memory: an answer that is a part of it is not copied. */
import { parentPort, workerData } from 'node:worker_threads'
import { EXTRACTORS, type ObjectChannel } from './extract-object.ts'

export type ExtractionOrder = { readonly channel: ObjectChannel; readonly bytes: Uint8Array<SharedArrayBuffer> }

const { channel, bytes } = workerData as ExtractionOrder
parentPort?.postMessage(await EXTRACTORS[channel](bytes))
