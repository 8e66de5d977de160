import { createWriteStream } from 'node:fs'
import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { pipeline } from 'node:stream/promises'
import { ZipFile } from 'yazl'

/** Packs the files of a folder into an archive, one after the other. */
export async function writeZip(folder: string, target: string, signal: AbortSignal): Promise<void> {
  const zip = new ZipFile()
  const failure = new AbortController()
  // When a file cannot be read, the packer reports it here but leaves its stream open, which would never end.
  zip.on('error', (error) => failure.abort(error))
  for (const name of (await readdir(folder)).toSorted()) zip.addFile(path.join(folder, name), name, { compressionLevel: 6 })
  zip.end()
  try {
    await pipeline(zip.outputStream, createWriteStream(target, { flags: 'wx' }), { signal: AbortSignal.any([signal, failure.signal]) })
  } catch (error) {
    throw failure.signal.aborted ? failure.signal.reason : error
  }
}
