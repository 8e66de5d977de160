/** Reads objects in threads of their own, so that not even the longest report or a hostile file holds up a scan or a window. */
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'
import { startStretch } from '../core/host-stretch.ts'
import type { InstanceKind } from '#shared/images/object-kinds.ts'
import type { ObjectReply } from './extract-object.ts'
import type { ExtractionOrder } from './object-worker.ts'

/** A thread that takes longer than this hangs: the largest object is read many times faster. */
const TIME_LIMIT_MS = 120_000
const MAX_THREADS = 3
/** A thread takes longer to start than to read most objects, and a study may have hundreds. So it waits this long for another one. */
const REST_MS = 1_000
const COPY_STEP = 4 * 1024 * 1024

let threads = 0
const waiting: (() => void)[] = []
/** The threads that wait for an object, and the timers that will end them. */
const resting = new Map<Worker, NodeJS.Timeout>()

/** Reads an object in a thread that has nothing else to do. Fails when the thread ends without an answer, or gives none in time. */
export async function extractInThread<Kind extends InstanceKind>(kind: Kind, bytes: Uint8Array): Promise<ObjectReply<Kind>> {
  if (threads === MAX_THREADS) await new Promise<void>((resolve) => waiting.push(resolve))
  else threads++
  try {
    return await askThread({ kind, bytes: await shareBytes(bytes) })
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

function takeThread(): Worker {
  for (const [thread, end] of resting) {
    clearTimeout(end)
    resting.delete(thread)
    return thread
  }
  const thread = new Worker(fileURLToPath(new URL('read-object.js', import.meta.url)))
  // No thread keeps the host from ending.
  thread.unref()
  // Whoever waits for an answer hears of the error too. One that comes while the thread rests must not end the host.
  thread.on('error', () => resting.delete(thread))
  return thread
}

async function askThread<Reply>(order: ExtractionOrder): Promise<Reply> {
  const thread = takeThread()
  const limit = setTimeout(() => void thread.terminate(), TIME_LIMIT_MS)
  const answered = new AbortController()
  const { signal } = answered
  try {
    thread.postMessage(order)
    const ended = once(thread, 'exit', { signal }).then(() => Promise.reject(new Error('The object could not be taken apart')))
    const [reply] = await Promise.race([once(thread, 'message', { signal }), ended])
    // The library for videos might go on after its answer, and a failure would end the thread together with the next object.
    if (order.kind === 'video') void thread.terminate()
    else resting.set(thread, setTimeout(() => resting.delete(thread) && void thread.terminate(), REST_MS).unref())
    return reply as Reply
  } finally {
    clearTimeout(limit)
    answered.abort()
  }
}
