/** The only server outside this computer that pages may reach, and only in a build with statistics. */
import { connect, type Socket } from 'node:net'
import { ANALYTICS_PROJECT_KEY, DESKTOP_ANALYTICS_RELAY } from '#shared/settings/build-settings.ts'

const relay = ANALYTICS_PROJECT_KEY ? new URL(DESKTOP_ANALYTICS_RELAY) : undefined
const port = Number(relay?.port || 443)

/** The address to which pages may send usage statistics. It is empty in a build that sends none. */
export const RELAY_ORIGIN = relay?.origin ?? ''

export const isRelay = (address: string | undefined): boolean => relay !== undefined && address === `${relay.hostname}:${port}`

/** The host passes the bytes on without understanding them: they are encrypted from the page to the relay. */
export function connectToRelay(client: Socket, head: Buffer): void {
  const server = connect(port, relay!.hostname, () => {
    client.write('HTTP/1.1 200 OK\r\n\r\n')
    server.write(head)
    client.pipe(server).pipe(client)
  })
  for (const [end, other] of [[client, server], [server, client]] as const) {
    end.on('error', () => other.destroy())
    end.on('close', () => other.destroy())
  }
}
