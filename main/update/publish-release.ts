/** Makes what a server needs to offer a packaged program as an update: its archive, and the feed that describes and signs it. */
import { createPrivateKey } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, readdir, readFile, stat, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { pipeline } from 'node:stream/promises'
import { ZipFile } from 'yazl'
import { version } from '../../package.json'
import { sha512Of } from './artifact.ts'
import { feedFileName } from './release-feed.ts'
import { signRelease } from './release-signature.ts'

async function archiveFolder(folder: string, archive: string): Promise<void> {
  const zip = new ZipFile()
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    const file = path.join(entry.parentPath, entry.name)
    if (entry.isFile()) zip.addFile(file, path.relative(folder, file).replaceAll(path.sep, '/'))
  }
  zip.end()
  await pipeline(zip.outputStream, createWriteStream(archive))
}

/** @param keyFile an Ed25519 private key in PEM format */
export async function publishRelease(program: string, target: string, keyFile: string): Promise<void> {
  const key = createPrivateKey(await readFile(keyFile))
  if (key.asymmetricKeyType !== 'ed25519') throw new Error('Releases are signed with an Ed25519 key.')
  await mkdir(target, { recursive: true })
  const name = `orvelle-${version}-${process.platform}-${process.arch}.zip`
  const archive = path.join(target, name)
  await archiveFolder(program, archive)
  const sha512 = await sha512Of(archive)
  const file = { url: name, sha512, size: (await stat(archive)).size, signature: signRelease(key, version, sha512) }
  // The file's name says YAML. Every JSON text is YAML too.
  await writeFile(path.join(target, feedFileName(process.platform, process.arch)), `${JSON.stringify({ version, files: [file] }, null, 2)}\n`)
}
