/** Stands in for the two servers on the internet that a release uses: the analytics relay and the feed of updates. */
import { readFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import path from 'node:path'
import { buffer } from 'node:stream/consumers'
import { gunzipSync } from 'node:zlib'

/** This certificate is valid for the loopback address alone. */
export const CERTIFICATE = path.join(import.meta.dirname, 'certificate.pem')

type Update = {
  readonly feed: string
  readonly archive: Buffer
  /** A fault of the download that the test asks for. */
  readonly fault?: 'damaged' | 'hangs up'
}

export type Outside = {
  readonly address: string
  /** All requests except those for updates. */
  readonly requests: { readonly url: string; readonly body: string }[]
  /** The update that the feed offers. Undefined while there is none. */
  update?: Update
  /** How often the feed has been asked for. */
  updateChecks: number
  close(): void
}

export async function startOutside(): Promise<Outside> {
  const requests: { url: string; body: string }[] = []

  function serveUpdate(url: string, { method }: IncomingMessage, response: ServerResponse): void {
    if (url.endsWith('.yml')) outside.updateChecks++
    if (!outside.update) return void response.writeHead(404).end()
    const { feed, archive, fault } = outside.update
    if (url.endsWith('.yml')) return void response.end(feed)
    response.writeHead(200, { 'content-length': archive.length })
    if (method === 'HEAD') return void response.end()
    if (fault === 'hangs up') response.write(archive.subarray(0, 1), () => response.destroy())
    else response.end(fault === 'damaged' ? Buffer.alloc(archive.length) : archive)
  }

  const credentials = readFileSync(CERTIFICATE)
  const server = createServer({ key: credentials, cert: credentials }, async (request, response) => {
    const url = request.url ?? ''
    if (url.startsWith('/updates/')) return serveUpdate(url, request, response)
    const body = await buffer(request)
    requests.push({ url, body: (body[0] === 0x1f ? gunzipSync(body) : body).toString() })
    response.writeHead(200, { 'access-control-allow-origin': request.headers.origin ?? '*', 'access-control-allow-credentials': 'true' })
    response.end('{"status":1}')
  })
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  const outside: Outside = {
    address: `https://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    updateChecks: 0,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
  return outside
}
