import { stat } from 'node:fs/promises'
import { withinTime } from './time-limit.ts'

/** A server that is asleep or gone may take half a minute to answer, and the user would wait for his dialog. */
const ANSWER_LIMIT_MS = 1000

/**
 * Each look that has not ended holds up one of the threads that read files, of which Windows has four. So a folder is never looked for
 * twice at a time, and one thread is left.
 */
const looks = new Map<string, Promise<boolean>>()
const MOST_LOOKS = 3

/** Whether the folder is there and answers soon enough for a dialog to begin in it. */
export async function isFolderThere(folder: string): Promise<boolean> {
  if (looks.size >= MOST_LOOKS && !looks.has(folder)) return false
  const look = looks.get(folder) ?? stat(folder).then((status) => status.isDirectory(), () => false).finally(() => looks.delete(folder))
  looks.set(folder, look)
  return withinTime(ANSWER_LIMIT_MS, look, false)
}
