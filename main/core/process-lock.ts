/**
 * A lock for one process at a time. It lies beside the data that it guards, where no other user can take it, and the
 * system lifts it when its holder dies, so that a crash never leaves one behind.
 */
import { randomUUID } from 'node:crypto'
import { closeSync, constants, linkSync, mkdirSync, openSync, readdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import path from 'node:path'
import { OWN_FILE, OWN_FOLDER } from './user-data-folder.ts'

export type Release = () => Promise<void>

/** macOS and Windows open a file for one process alone. Node has no constants for these flags. */
export const OPEN_ALONE: Partial<Record<NodeJS.Platform, number>> = { darwin: 0x20 | constants.O_NONBLOCK, win32: 0x10000000 }

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code ?? ''

function openAlone(lockFile: string, flags: number): Release | undefined {
  mkdirSync(path.dirname(lockFile), OWN_FOLDER)
  try {
    // `openSync` answers a mere number. Node closes a file object that nothing refers to any more, and would lift the lock.
    const file = openSync(lockFile, constants.O_RDWR | constants.O_CREAT | flags, OWN_FILE.mode)
    return async () => closeSync(file)
  } catch (error) {
    if (['EAGAIN', 'EBUSY'].includes(codeOf(error))) return undefined
    throw error
  }
}

function listen(address: string): Promise<Server> {
  const server = createServer((socket) => socket.destroy())
  return new Promise((resolve, reject) => void server.once('error', reject).listen(address, () => resolve(server)))
}

/** Whether a living process listens on the socket. In doubt it counts as held. */
function isHeld(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address)
    socket.once('connect', () => resolve(true)).once('connect', () => socket.destroy())
    socket.once('error', (error: NodeJS.ErrnoException) => resolve(error.code !== 'ECONNREFUSED'))
  })
}

const newest = (folder: string) => Math.max(0, ...readdirSync(folder).map(Number).filter(Number.isInteger))

/**
 * On Linux a socket tells whether its process lives, but the socket's file outlives the process, and two new processes
 * could both remove a dead file and take its name. So the files are numbered: a process links its own socket under the
 * number after the dead one, in which only one succeeds, and gives way when it then finds a later number. File calls are
 * synchronous here because they take a tenth of the time.
 */
async function takeNextNumber(folder: string): Promise<Release | undefined> {
  mkdirSync(folder, OWN_FOLDER)
  const handle = openSync(folder, 'r')
  // The address of a socket may have no more than about a hundred letters, which the folder's own path may exceed.
  const at = (name: string | number) => `/proc/self/fd/${handle}/${name}`
  try {
    const last = newest(folder)
    if (last > 0 && (await isHeld(at(last)))) return undefined
    const own = last + 1
    const unnumbered = at(randomUUID())
    const server = await listen(unnumbered)
    const release = () => new Promise<void>((resolve) => void server.close(() => resolve()))
    try {
      linkSync(unnumbered, at(own))
      if (newest(folder) === own) {
        for (const name of readdirSync(folder)) if (name !== String(own)) rmSync(at(name), { force: true })
        return release
      }
    } catch (error) {
      await release()
      // Another process has taken the number first, or has removed this socket after taking it.
      if (['EEXIST', 'ENOENT'].includes(codeOf(error))) return undefined
      throw error
    }
    await release()
    return undefined
  } finally {
    closeSync(handle)
  }
}

/** Takes the lock and answers the function that releases it, or undefined while anybody holds it, be it this process. */
export async function lockAlone(guarded: string): Promise<Release | undefined> {
  const lock = `${guarded}.lock`
  const flags = OPEN_ALONE[process.platform]
  return flags === undefined ? takeNextNumber(lock) : openAlone(lock, flags)
}
