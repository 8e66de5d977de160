/** The directory file of a disc, or of a disc's copy. */
import { opendir } from 'node:fs/promises'
import path from 'node:path'

/** An unpacked archive often holds the disc's copy one or two folders down. */
const MAX_DEPTH = 2
/** A tree with more than this is no disc's copy; searching it whole would only delay the first image. */
const MAX_ENTRIES = 20_000

/** The DICOMDIR in the folder itself, else the only one in the folders just below it. */
export async function findDicomdir(top: string): Promise<string | undefined> {
  const found: string[] = []
  let entries = 0
  let folders = [top]
  for (let depth = 0; depth <= MAX_DEPTH; depth++) {
    const subfolders: string[] = []
    for (const folder of folders) {
      try {
        for await (const entry of await opendir(folder, { bufferSize: 1024 })) {
          if (++entries > MAX_ENTRIES) return undefined
          const place = path.join(folder, entry.name)
          if (entry.isDirectory()) subfolders.push(place)
          else if (entry.isFile() && entry.name.toUpperCase() === 'DICOMDIR') found.push(place)
        }
      } catch {
        // The walk that follows reports what cannot be read.
      }
    }
    if (found.length > 1) return undefined
    if (depth === 0 && found.length === 1) return found[0]
    folders = subfolders
  }
  return found[0]
}
