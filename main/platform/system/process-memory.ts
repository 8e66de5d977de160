/** How much memory other processes take. */
import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { promisify } from 'node:util'
import { windowsTool } from '../../core/windows-tools.ts'

/** `private` is 0 where the system does not tell. */
type ProcessMemory = { readonly rss: number; readonly private: number }

const KiB = 1024
const run = promisify(execFile)

async function fromProc(processId: number): Promise<ProcessMemory> {
  const text = await readFile(`/proc/${processId}/smaps_rollup`, 'utf8')
  const sum = (name: RegExp) => [...text.matchAll(name)].reduce((total, [, kilobytes]) => total + Number(kilobytes) * KiB, 0)
  return { rss: sum(/^Rss:\s+(\d+)/gm), private: sum(/^Private_\w+:\s+(\d+)/gm) }
}

type Listed = [processId: number, memory: ProcessMemory]

/** Lines of quoted fields: the name, the id, and at last the size, its thousands separated as the user's language has it. */
export function parseTaskList(output: string): Listed[] {
  return [...output.matchAll(/^"[^"]*","(\d+)",.*"([^"]*)"\r?$/gm)].map(([, id, size = '']) => [
    Number(id), { rss: Number(size.replace(/\D/g, '')) * KiB, private: 0 },
  ])
}

/** An id and a size in each line. */
export function parseProcessStatus(output: string): Listed[] {
  return [...output.matchAll(/^\s*(\d+)\s+(\d+)\s*$/gm)].map(([, id, size]) => [Number(id), { rss: Number(size) * KiB, private: 0 }])
}

async function fromTool(processIds: readonly number[]): Promise<Listed[]> {
  if (process.platform !== 'win32') return parseProcessStatus((await run('ps', ['-o', 'pid=,rss=', '-p', processIds.join(',')])).stdout)
  const { stdout } = await run(windowsTool('tasklist.exe'), ['/FO', 'CSV', '/NH'], { windowsHide: true })
  return parseTaskList(stdout).filter(([id]) => processIds.includes(id))
}

/** Leaves out processes that have ended meanwhile. */
export async function readProcessMemory(processIds: readonly number[]): Promise<ReadonlyMap<number, ProcessMemory>> {
  if (process.platform !== 'linux') return new Map(await fromTool(processIds))
  const read = await Promise.allSettled(processIds.map(async (id) => [id, await fromProc(id)] as const))
  return new Map(read.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : [])))
}
