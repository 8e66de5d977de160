import { stat } from 'node:fs/promises'
import { systemPath } from '../../workers/header-parse/raw-names.ts'

/**
 * Answers a function that tells whether the same disc or stick is still there. Another one may hold files of the same names, but
 * not all of the given ones with the same size and time.
 */
export async function watchDisc(...files: readonly string[]): Promise<() => Promise<boolean>> {
  const lookAt = (file: string) => stat(systemPath(file)).then(({ size, mtimeMs }) => `${size} ${mtimeMs}`, () => undefined)
  const look = async () => (await Promise.all(files.map(lookAt))).join()
  const first = await look()
  return async () => (await look()) === first
}
