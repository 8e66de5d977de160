/** Keeps programs that are tested side by side out of each other's way. */
import { existsSync, readFileSync } from 'node:fs'

const TASKSET = '/usr/bin/taskset'

/** The processors that this process may use, which the system lists as "0-3,8". */
function processors(): number[] {
  const [, list = ''] = /^Cpus_allowed_list:\s*(\S+)$/m.exec(readFileSync('/proc/self/status', 'utf8')) ?? []
  return list.split(',').flatMap((part) => {
    const [first = 0, last = first] = part.split('-').map(Number)
    return Array.from({ length: last - first + 1 }, (_, index) => first + index)
  })
}

/**
 * The beginning of a command that leaves a program two processors, other ones for each worker of the tests. A browser spreads over
 * all that it gets, and several that do so at once spend a sixth of their time on it.
 */
export function onOwnProcessors(): string[] {
  const worker = Number(process.env.VITEST_POOL_ID)
  if (!worker || process.platform !== 'linux' || !existsSync(TASKSET)) return []
  const all = processors()
  return [TASKSET, '--cpu-list', [worker - 1, worker].map((at) => all[at % all.length]).join()]
}
