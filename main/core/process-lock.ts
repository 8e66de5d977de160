/**
 * A lock for one process at a time. It lies beside the data that it guards, where no other user can take it, and the
 * system lifts it when its holder dies, so that a crash never leaves one behind.
 */
import { randomUUID } from 'node:crypto'
import { closeSync, constants, linkSync, mkdirSync, openSync, readdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import path from 'node:path'

export type Release = () => Promise<void>

/** macOS and Windows open a file for one process alone. Node has no constants for these flags. */
const OPEN_ALONE: Partial<Record<NodeJS.Platform, number>> = { darwin: 0x20 | constants.O_NONBLOCK, win32: 0x10000000 }

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code ?? ''

function openAlone(place: string, flags: number): Release | undefined {
  mkdirSync(path.dirname(place), { recursive: true })
  try {
    // A number: Node would close an object that nobody holds any more, and lift the lock with it.
    const file = openSync(place, constants.O_RDWR | constants.O_CREAT | flags)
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

/** Whether somebody holds the socket. In doubt it is held. */
function isHeld(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address)
    socket.once('connect', () => resolve(true)).once('connect', () => socket.destroy())
    socket.once('error', (error: NodeJS.ErrnoException) => resolve(error.code !== 'ECONNREFUSED'))
  })
}

const newest = (folder: string) => Math.max(0, ...readdirSync(folder).map(Number).filter(Number.isInteger))

/**
 * On Linux a socket tells whether its process lives, but its file outlives it, and two could remove the same dead one.
 * So each holder takes the number after that of the dead one, which only one can, and whoever finds a later number than
 * his own gives way. All but the waiting is done at once: it takes a tenth of the time.
 */
async function takeNextNumber(folder: string): Promise<Release | undefined> {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const handle = openSync(folder, 'r')
  // A socket's address may be no longer than some hundred letters, wherever the folder lies.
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
      // Somebody else has taken the number, or has tidied up after taking it.
      if (['EEXIST', 'ENOENT'].includes(codeOf(error))) return undefined
      throw error
    }
    await release()
    return undefined
  } finally {
    closeSync(handle)
  }
}

/** Nothing while another process, or this one, holds it. */
export async function lockAlone(guarded: string): Promise<Release | undefined> {
  const place = `${guarded}.lock`
  const flags = OPEN_ALONE[process.platform]
  return flags === undefined ? takeNextNumber(place) : openAlone(place, flags)
}
