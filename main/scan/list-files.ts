import { stat } from 'node:fs/promises'
import { systemPath } from '../../workers/header-parse/raw-names.ts'
import { walkFiles, type FolderListings } from '../files/walk-files.ts'
import type { HeaderFile } from '../headers/read-headers.ts'
import type { OmissionList } from './scan-omissions.ts'

type Limits = {
  readonly maxFiles: number
  /** Files that are listed already. They count towards the limit, but are not listed again. */
  readonly known?: { readonly count: number; has(filePath: string): boolean }
  readonly listings?: FolderListings
}

/** The files below the folders, in portions. Files may stand among the folders. `omissions` notes what is left out. */
export async function* listFiles(folders: readonly string[], { maxFiles, known, listings }: Limits, omissions: OmissionList): AsyncGenerator<HeaderFile[], void> {
  let listed = known?.count ?? 0
  for (const folder of folders) {
    const isFile = (await stat(systemPath(folder))).isFile()
    for await (const batch of isFile ? [[folder]] : walkFiles(folder, omissions.skip, listings)) {
      const files = known ? batch.filter((filePath) => !known.has(filePath)) : batch
      yield files.slice(0, maxFiles - listed).map((filePath) => ({ filePath }))
      listed += files.length
      if (listed <= maxFiles) continue
      omissions.stopAt(maxFiles)
      return
    }
  }
}
