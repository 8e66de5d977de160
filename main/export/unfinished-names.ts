/**
 * The names of what an export has on the disk before it is done. Sweeps remove nothing else, because the user keeps files of
 * his own beside them, whose names may begin alike.
 */
import { randomUUID } from 'node:crypto'

/** Ends in six characters, as what earlier versions have left. */
export const sessionFolderName = (id: string): string => `orvelle-export-p${process.pid}-${id}-${id.slice(-6)}`

const SESSION_FOLDER = /^orvelle-export-p(\d+)-[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}-\w{6}$/

/** The number of the process that has made the folder, or undefined when the name is not that of a session's folder. */
export function sessionOwner(name: string): number | undefined {
  const owner = SESSION_FOLDER.exec(name)?.[1]
  return owner === undefined ? undefined : Number(owner)
}

export const temporaryFileName = (): string => `.orvelle-${randomUUID()}.part`

const TEMPORARY_FILE = /^\.orvelle-[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}\.part$/

export const isUnfinishedExport = (name: string): boolean => TEMPORARY_FILE.test(name) || sessionOwner(name) !== undefined
