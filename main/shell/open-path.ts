/** The file or folder that a start was asked to open. */
import { existsSync } from 'node:fs'
import path from 'node:path'

/** The first argument that names an existing file or folder. */
export function openPathFrom(args: readonly string[]): string | null {
  const given = args.filter((argument) => argument !== '' && !argument.startsWith('-'))
  // Windows hands over "D:\" as D:" because a backslash before a quotation mark makes it part of the text.
  const named = given.flatMap((argument) => (argument.endsWith('"') ? [argument, argument.slice(0, -1) + path.sep] : [argument]))
  return named.map((file) => path.resolve(file)).find((file) => existsSync(file)) ?? null
}
