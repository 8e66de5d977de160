/**
 * Tells whether an archive is still the one that was extracted. Its time of change alone does not: programs that copy files keep
 * that of the original, and some archivers give all archives one time.
 */
import { createHash } from 'node:crypto'
import { stat } from 'node:fs/promises'
import type { LibraryEntry } from '#shared/studies/library-records.ts'
import { openFile } from '../../workers/header-parse/open-file.ts'
import { findZipBounds } from './zip-bounds.ts'

export type ZipState = Required<Pick<LibraryEntry, 'zipMtimeMs' | 'zipContents'>>

/** Fails unless the path leads to a file. */
export async function readZipState(zipPath: string): Promise<ZipState> {
  const { file, size } = await openFile(zipPath)
  try {
    const { directoryStart, directoryEnd } = await findZipBounds(file, size)
    // The table of contents states the length and the checksum of every entry.
    const { buffer, bytesRead } = await file.read(Buffer.alloc(directoryEnd - directoryStart), 0, directoryEnd - directoryStart, directoryStart)
    const zipContents = createHash('sha256').update(`${size} `).update(buffer.subarray(0, bytesRead)).digest('hex')
    return { zipMtimeMs: (await stat(zipPath)).mtimeMs, zipContents }
  } finally {
    await file.close()
  }
}

export const isSameZip = (one: Partial<ZipState>, other: Partial<ZipState>): boolean =>
  one.zipMtimeMs === other.zipMtimeMs && one.zipContents === other.zipContents
