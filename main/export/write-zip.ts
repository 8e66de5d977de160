import { createWriteStream } from 'node:fs'
import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { pipeline } from 'node:stream/promises'
import { ZipFile } from 'yazl'

/** The folder's files under their bare names, read and packed one after the other. */
export async function writeZip(folder: string, target: string, signal: AbortSignal): Promise<void> {
  const zip = new ZipFile()
  const failure = new AbortController()
  // A file that cannot be read ends no stream.
  zip.on('error', (error) => failure.abort(error))
  for (const name of (await readdir(folder)).toSorted()) zip.addFile(path.join(folder, name), name, { compressionLevel: 6 })
  zip.end()
  try {
    await pipeline(zip.outputStream, createWriteStream(target, { flags: 'wx' }), { signal: AbortSignal.any([signal, failure.signal]) })
  } catch (error) {
    throw failure.signal.aborted ? failure.signal.reason : error
  }
}
