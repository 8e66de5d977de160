/** Sorts the files that are missing from the study list by folder, so that each folder is named once. */
import type { FileRefusal, RefusalReason } from '#shared/studies/scan-records.ts'

type RefusedFolder = {
  /** The path below the opened folder. It is empty for files in the opened folder itself. */
  readonly folder: string
  readonly files: readonly { readonly name: string; readonly reason: RefusalReason }[]
}

const SEPARATOR = /[\\/]/

/** The path below the folder. A file that lies elsewhere keeps its whole path. */
function pathWithin(folder: string, filePath: string): string {
  const isBelow = filePath.startsWith(folder) && SEPARATOR.test(filePath[folder.length] ?? '')
  return isBelow ? filePath.slice(folder.length + 1) : filePath
}

export function refusedFolders(refusals: readonly FileRefusal[], opened: string): readonly RefusedFolder[] {
  const folders = new Map<string, RefusedFolder['files'][number][]>()
  for (const { filePath, reason } of refusals) {
    const path = pathWithin(opened.replace(/[\\/]+$/, ''), filePath)
    const nameAt = Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1
    const folder = path.slice(0, Math.max(0, nameAt - 1))
    const files = folders.get(folder) ?? []
    files.push({ name: path.slice(nameAt), reason })
    folders.set(folder, files)
  }
  return Array.from(folders, ([folder, files]) => ({ folder, files }))
}
