/** A folder that answers as slowly as a disc, for tests on machines without a drive. */
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { parseFileHeader } from '../../workers/header-parse/parse-file.ts'
import { readFileBytes } from '../files/file-bytes.ts'
import { walkFiles } from '../files/walk-files.ts'
import type { DiscDrives } from './disc-drives.ts'

const SEEK_MS = 100
const BYTES_PER_MS = 5000

async function filesOf(folder: string): Promise<readonly string[]> {
  const files: string[] = []
  for await (const batch of walkFiles(folder, () => {})) files.push(...batch)
  return files
}

/** The files lie on the disc in the order of their names. Any file but the next one costs a movement of the head. */
export function createSlowDrive(folder: string): DiscDrives {
  let layout: Promise<readonly string[]> | undefined
  let head = -1

  async function seek(file: string): Promise<void> {
    const index = (await (layout ??= filesOf(folder))).indexOf(file)
    if (index !== head + 1) await delay(SEEK_MS)
    head = index
  }

  return {
    list: async () => [{ mountPath: folder, label: path.basename(folder), hasMedia: true }],
    async readFile(file) {
      await seek(file)
      const bytes = await readFileBytes(file)
      await delay(bytes.length / BYTES_PER_MS)
      return bytes
    },
    async readHeader(file) {
      await seek(file)
      return parseFileHeader(file)
    },
  }
}
