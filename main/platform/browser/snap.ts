/**
 * Ubuntu installs Chromium as a snap. The system keeps such a program from hidden folders in the user's home and from the
 * sockets of other programs.
 */
import { readFileSync, readlinkSync, statSync } from 'node:fs'

/** The script that stands for the browser is much shorter, and browsers themselves are much longer. */
const MAX_SCRIPT_BYTES = 16_384

function quietly(read: () => string): string {
  try {
    return read()
  } catch {
    return ''
  }
}

/** The name of the snap that starts with this program file, which may also be a link to it or a script that runs it. */
export function snapOf(program: string): string | undefined {
  const script = () => (statSync(program).size < MAX_SCRIPT_BYTES ? readFileSync(program, 'utf8') : '')
  const texts = [program, quietly(() => readlinkSync(program)), quietly(script)]
  return texts.map((text) => /\/snap\/bin\/([\w-]+)/.exec(text)?.[1]).find((name) => name !== undefined)
}

/**
 * Runs a program as a snap and hands it real pipes. Node gives a program sockets instead, which the system takes away from a
 * snap. This process becomes the program itself, so that it can be ended and answers its exit code.
 */
export const throughPipes = (program: string, flags: readonly string[]): readonly [string, readonly string[]] =>
  ['bash', ['-c', 'exec "$0" "$@" 3< <(exec cat <&3 4>&-) 4> >(exec cat >&4 3<&-)', program, ...flags]]
