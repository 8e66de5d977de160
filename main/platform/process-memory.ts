/** How much memory other processes take, as far as the system tells without much ado. */
import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { promisify } from 'node:util'

export type ProcessMemory = { readonly rss: number; readonly private: number }

const KiB = 1024
const run = promisify(execFile)

async function fromProc(processId: number): Promise<ProcessMemory> {
  const text = await readFile(`/proc/${processId}/smaps_rollup`, 'utf8')
  const sum = (name: RegExp) => [...text.matchAll(name)].reduce((total, [, kilobytes]) => total + Number(kilobytes) * KiB, 0)
  return { rss: sum(/^Rss:\s+(\d+)/gm), private: sum(/^Private_\w+:\s+(\d+)/gm) }
}

/** One line for each process: its id, then its resident and, where told, its private size. */
async function fromTool(processIds: readonly number[]): Promise<[number, ProcessMemory][]> {
  const list = processIds.join(',')
  const { stdout } =
    process.platform === 'win32'
      ? await run('powershell.exe', [
          '-NoProfile', '-Command', `Get-Process -Id ${list} | ForEach-Object { "$($_.Id) $($_.WorkingSet64) $($_.PrivateMemorySize64)" }`,
        ])
      : await run('ps', ['-o', 'pid=,rss=', '-p', list])
  const unit = process.platform === 'win32' ? 1 : KiB
  return stdout.trim().split(/\r?\n/).map((line) => {
    const [id = 0, rss = 0, own = 0] = line.trim().split(/\s+/).map(Number)
    return [id, { rss: rss * unit, private: own * unit }]
  })
}

/** Leaves out processes that have ended meanwhile. */
export async function readProcessMemory(processIds: readonly number[]): Promise<ReadonlyMap<number, ProcessMemory>> {
  if (process.platform !== 'linux') return new Map(await fromTool(processIds))
  const read = await Promise.allSettled(processIds.map(async (id) => [id, await fromProc(id)] as const))
  return new Map(read.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : [])))
}
