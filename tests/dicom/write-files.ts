import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { makeDicom, type Attributes, type Encoding } from './make-dicom.ts'

/** Writes one file for each image, named IM1, IM2 and so on; answers their paths. */
export async function writeDicomFiles(folder: string, images: readonly Attributes[], encoding?: Encoding): Promise<string[]> {
  return writeFiles(folder, Object.fromEntries(images.map((image, index) => [`IM${index + 1}`, makeDicom(image, encoding)])))
}

/** Writes files into the folder. Their names may contain subfolders. Answers their full paths. */
export async function writeFiles(folder: string, files: Readonly<Record<string, Uint8Array | string>>): Promise<string[]> {
  return Promise.all(
    Object.entries(files).map(async ([name, content]) => {
      const path = join(folder, name)
      await mkdir(dirname(path), { recursive: true })
      await writeFile(path, content)
      return path
    }),
  )
}
