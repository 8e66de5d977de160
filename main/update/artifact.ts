/** Fetches the archive of a release. It gets its final name only when its size and digest are those published. */
import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { mkdir, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { Readable, Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'
import { retryWhileBusy } from '../core/retry-while-busy.ts'
import type { ReleaseFile } from './release-feed.ts'
import { fetchSecurely, type Fetch } from './secure-fetch.ts'
import { UpdateError } from './update-error.ts'

const ANSWER_TIMEOUT_MS = 30_000

/** Answers why the archive cannot be downloaded at the moment, or undefined when it can. */
export async function verifyReleaseArtifactReady(fetch: Fetch, address: string, expectedSize: number): Promise<string | undefined> {
  let response: Response
  try {
    response = await fetchSecurely(fetch, address, {
      method: 'HEAD',
      headers: { 'accept-encoding': 'identity' },
      signal: AbortSignal.timeout(ANSWER_TIMEOUT_MS),
    })
  } catch (error) {
    return `HEAD request failed: ${(error as Error).message}`
  }
  if (!response.ok) return `installer HEAD ${response.status}`
  // Identity encoding is requested so that this header counts the bytes of the archive itself and
  // can be compared with the published size.
  const length = response.headers.get('content-length')
  if (length === null) return 'installer missing Content-Length'
  if (!/^\d+$/.test(length) || Number(length) === 0) return 'installer invalid Content-Length'
  // A feed without a size gives 0, and then any positive length will do.
  if (expectedSize > 0 && Number(length) !== expectedSize) return `installer size mismatch (live ${length}, expected ${expectedSize})`
  return undefined
}

/**
 * Reads the file as a stream, so a large archive never lies in memory as a whole. The answer is
 * base64 because the feed holds its digests so, and `publishRelease` computes them with this same
 * function.
 */
export async function sha512Of(file: string): Promise<string> {
  const hash = createHash('sha512')
  await pipeline(createReadStream(file), hash)
  return hash.digest('base64')
}

export async function downloadArtifact(
  fetch: Fetch,
  address: string,
  artifact: ReleaseFile,
  target: string,
  onProgress: (percent: number) => void,
): Promise<void> {
  const response = await fetchSecurely(fetch, address, { headers: { 'accept-encoding': 'identity' } })
  if (!response.ok || !response.body) throw new UpdateError('network', `The update server answered ${response.status}`)
  // Only a measure for the progress. Without a published size the header serves, and without
  // either it is 0, so that `onProgress` is never called.
  const total = artifact.size || Number(response.headers.get('content-length')) || 0
  let received = 0
  let told = 0
  const meter = new Transform({
    transform(chunk: Buffer, _encoding, done) {
      received += chunk.length
      // Ends the download at the first surplus byte instead of filling the disk. A download that
      // is too short passes here and fails at the digest.
      if (artifact.size > 0 && received > artifact.size) {
        return done(new UpdateError('checksum', 'The update is longer than published'))
      }
      const percent = total > 0 ? Math.min(100, (received / total) * 100) : 0
      // Reports steps of at least one point. Of 1000 bytes in chunks of 4, the first two (0.4 and
      // 0.8) stay silent and the third tells 1.2, so the next report comes at 2.2 or later.
      if (percent >= told + 1) onProgress((told = percent))
      done(null, chunk)
    },
  })
  const partial = `${target}.part`
  try {
    await mkdir(path.dirname(target), { recursive: true })
    await pipeline(Readable.fromWeb(response.body as ReadableStream), meter, createWriteStream(partial))
    // The digest is taken from what has reached the file, and before the renaming, so `target`
    // never names an archive that has not been checked.
    if ((await sha512Of(partial)) !== artifact.sha512) throw new UpdateError('checksum', 'The update does not match its published digest')
    await retryWhileBusy(() => rename(partial, target))
  } finally {
    // After a successful renaming nothing has this name any more, which `force` tolerates. After a
    // failure it removes the incomplete file.
    await rm(partial, { force: true })
  }
}
