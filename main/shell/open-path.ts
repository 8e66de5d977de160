/** The file or folder that a start was asked to open. */
import { existsSync } from 'node:fs'
import path from 'node:path'

/** The first argument that names an existing file or folder. */
export function openPathFrom(args: readonly string[]): string | null {
  const named = args.filter((argument) => argument !== '' && !argument.startsWith('-')).map((argument) => path.resolve(argument))
  return named.find((file) => existsSync(file)) ?? null
}
