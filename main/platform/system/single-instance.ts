/**
 * One running program for each user-data folder. A later start leaves what it was asked to open in a folder that
 * only the same user can write to, knocks at the running program's socket, and ends. The socket carries nothing,
 * so whoever else knocks, or listens in its place, gains nothing.
 */
import { createHash, randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'

/** A program that is just ending keeps the place until its browser has gone. */
const PATIENCE_MS = 10_000
const RETRY_MS = 100
/** Linux frees the socket's name with its process; a socket that is a file outlives a killed program. */
const IS_FILE = process.platform !== 'linux' && process.platform !== 'win32'

type OpenRequest = { readonly path: string | null }

export type Instance = {
  /** Later starts wait from now on, and take the place once this process has ended. */
  retire(): void
}

function socketName(userData: string): string {
  const name = `orvelle-${createHash('sha256').update(path.resolve(userData)).digest('hex').slice(0, 32)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  return IS_FILE ? path.join(userData, 'instance.sock') : `\0${name}`
}

function listen(name: string, knocked: () => void): Promise<Server | undefined> {
  const server = createServer((socket) => {
    socket.on('error', () => {})
    knocked()
    socket.end()
  })
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? resolve(undefined) : reject(error)))
    server.listen(name, () => resolve(server))
  })
}

/** Settles when the other side has looked at what was left for it; false when nobody is there. */
function knock(name: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(name)
    socket.setTimeout(1000, () => socket.destroy())
    socket.once('connect', () => socket.once('close', () => resolve(true)))
    socket.once('error', () => resolve(false))
    socket.resume()
  })
}

async function takePlace(name: string, knocked: () => void): Promise<Server | undefined> {
  const server = await listen(name, knocked)
  if (!server || !IS_FILE) return server
  // Two starts may both have removed the same dead file; the one whose file was lost gives way.
  const own = statSync(name).ino
  await delay(RETRY_MS)
  if (statSync(name, { throwIfNoEntry: false })?.ino === own) return server
  server.close()
  return undefined
}

/** Answers nothing once the running program has taken the request over. */
export async function claimInstance(
  userData: string,
  request: OpenRequest,
  opened: (request: OpenRequest) => void,
): Promise<Instance | undefined> {
  const requests = path.join(userData, 'open-requests')
  const name = socketName(userData)
  const own = path.join(requests, `${randomUUID()}.json`)
  let retired = false

  const takeRequests = () => {
    // Somebody else may have knocked before any start has left something.
    if (retired || !existsSync(requests)) return
    const left = readdirSync(requests).map((name) => path.join(requests, name))
    for (const file of left.filter((candidate) => candidate.endsWith('.json') && candidate !== own)) {
      const text = readFileSync(file, 'utf8')
      rmSync(file)
      opened(JSON.parse(text) as OpenRequest)
    }
  }

  let isLeft = false
  const leaveRequest = () => {
    mkdirSync(requests, { recursive: true, mode: 0o700 })
    // Whole at once: the running program may look at any moment.
    writeFileSync(`${own}.new`, JSON.stringify(request), { mode: 0o600 })
    renameSync(`${own}.new`, own)
    isLeft = true
  }
  try {
    for (const end = Date.now() + PATIENCE_MS; Date.now() < end; ) {
      if (await takePlace(name, takeRequests)) return { retire: () => void (retired = true) }
      // Not before it is needed: a full disk keeps nobody from starting.
      if (!isLeft) leaveRequest()
      const somebodyThere = await knock(name)
      if (!existsSync(own)) return undefined
      if (!somebodyThere && IS_FILE) rmSync(name, { force: true })
      else await delay(RETRY_MS)
    }
  } finally {
    rmSync(own, { force: true })
  }
  throw new Error('Orvelle is already running but does not answer. End it, then start it again.')
}
