import { buffer } from 'node:stream/consumers'
import { ZipFile, type Options } from 'yazl'

export type ZipContent = Partial<Options> & {
  /** Each character is written as one raw byte. So the name can also be one that no honest archiver writes. */
  readonly name: string
  readonly content?: Buffer
}

/** The library that writes archives refuses bad names. So it gets good ones of the same length, which are replaced afterwards. */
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
