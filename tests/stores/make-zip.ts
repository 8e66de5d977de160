import { buffer } from 'node:stream/consumers'
import { ZipFile, type Options } from 'yazl'

export type ZipContent = Partial<Options> & {
  /** As raw bytes, one for each character: also names that no honest archiver writes. */
  readonly name: string
  readonly content?: Buffer
}

/** The writer refuses bad names, so it gets good ones of the same length, which are then replaced in the finished archive. */
export async function makeZip(entries: readonly ZipContent[]): Promise<Buffer> {
  const zip = new ZipFile()
  const names = entries.map(({ name }, index) => [String.fromCharCode(0x41 + index).repeat(name.length), name] as const)
  for (const [index, { name: _, content = Buffer.alloc(0), ...options }] of entries.entries()) {
    zip.addBuffer(content, names[index]?.[0] ?? '', options)
  }
  zip.end()
  const archive = await buffer(zip.outputStream)
  for (const [placeholder, name] of names) {
    for (let at = archive.indexOf(placeholder); at >= 0; at = archive.indexOf(placeholder, at + 1)) archive.write(name, at, 'latin1')
  }
  return archive
}
