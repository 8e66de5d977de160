/** Reads objects in threads of their own, so that not even the longest report or a hostile file holds up a scan or a window. */
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'
import { startStretch } from '../core/host-stretch.ts'
import type { InstanceKind } from '#shared/images/object-kinds.ts'
import type { ObjectReply } from './extract-object.ts'
import type { ExtractionOrder } from './object-worker.ts'

/** A thread that takes longer than this hangs: the largest object is read many times faster. */
const TIME_LIMIT_MS = 120_000
const MAX_THREADS = 3
const COPY_STEP = 4 * 1024 * 1024

let threads = 0
const waiting: (() => void)[] = []

/** Reads an object in a thread of its own. Fails when the thread ends without an answer, or gives none in time. */
export async function extractInThread<Kind extends InstanceKind>(kind: Kind, bytes: Uint8Array): Promise<ObjectReply<Kind>> {
  if (threads === MAX_THREADS) await new Promise<void>((resolve) => waiting.push(resolve))
  else threads++
  try {
    return await runThread({ kind, bytes: await shareBytes(bytes) })
  } finally {
    const next = waiting.shift()
    if (next) next()
    else threads--
  }
}

/** A copy for the thread, because the cache keeps the file's own bytes. It is made in steps, between which the host answers others. */
async function shareBytes(bytes: Uint8Array): Promise<Uint8Array<SharedArrayBuffer>> {
  const shared = new Uint8Array(new SharedArrayBuffer(bytes.length))
  const stretch = startStretch()
  for (let at = 0; at < bytes.length; at += COPY_STEP) {
    shared.set(bytes.subarray(at, at + COPY_STEP), at)
    if (stretch.isOver()) await stretch.next()
  }
  return shared
}

function runThread<Reply>(order: ExtractionOrder): Promise<Reply> {
  return new Promise((resolve, reject) => {
    const thread = new Worker(fileURLToPath(new URL('read-object.js', import.meta.url)), { workerData: order })
    // A thread at work does not keep the host from ending.
    thread.unref()
    const limit = setTimeout(() => void thread.terminate(), TIME_LIMIT_MS)
    thread.once('message', resolve)
    thread.once('error', reject)
    thread.once('exit', () => {
      clearTimeout(limit)
      reject(new Error('The object could not be taken apart'))
    })
  })
}
