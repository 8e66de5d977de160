/** A thread that reads one object after the other. The file lies in shared memory: an answer that is a part of it is not copied. */
import { parentPort } from 'node:worker_threads'
import type { InstanceKind } from '#shared/images/object-kinds.ts'
import { EXTRACTORS } from './extract-object.ts'

export type ExtractionOrder = { readonly kind: InstanceKind; readonly bytes: Uint8Array<SharedArrayBuffer> }

parentPort!.on('message', async ({ kind, bytes }: ExtractionOrder) => parentPort!.postMessage(await EXTRACTORS[kind](bytes)))
