/** How the browser gets from the pages' address to the host. */
import { rmSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { PAGE_HOST } from './page-address.ts'

export type Route = 'proxy' | 'resolver'

const ROUTE_FLAGS: Readonly<Record<Route, (port: number) => readonly string[]>> = {
  proxy: (port) => [
    `--proxy-server=127.0.0.1:${port}`,
    '--proxy-bypass-list=<-loopback>',
    // The browser asks for the addresses of WebRTC relays past the proxy, and a page could hide a patient's name in a relay's name.
    '--host-resolver-rules=MAP * ~NOTFOUND,EXCLUDE 127.0.0.1',
  ],
  resolver: (port) => [`--host-resolver-rules=MAP ${PAGE_HOST}:80 127.0.0.1:${port},MAP * ~NOTFOUND`],
}

export const routeFlags = (route: Route, port: number): readonly string[] => ROUTE_FLAGS[route](port)

const noteIn = (profileFolder: string) => path.join(profileFolder, 'without-proxy')

/** A company may withdraw its proxy, so the usual way is tried again now and then. */
const NOTE_HOLDS_MS = 30 * 24 * 3600 * 1000
const isNoted = (profileFolder: string) => Date.now() - (statSync(noteIn(profileFolder), { throwIfNoEntry: false })?.mtimeMs ?? 0) < NOTE_HOLDS_MS

/**
 * A proxy that a company prescribes outranks the one named here. Then the browser is told to take the host for the pages' server.
 * The way that worked last comes first, because each try starts the browser anew.
 */
export const routesToTry = (profileFolder: string): readonly Route[] => (isNoted(profileFolder) ? ['resolver', 'proxy'] : ['proxy', 'resolver'])

export function noteRoute(profileFolder: string, route: Route): void {
  try {
    if (route === 'proxy') rmSync(noteIn(profileFolder), { force: true })
    else if (!isNoted(profileFolder)) writeFileSync(noteIn(profileFolder), '')
  } catch {
    // Without the note, the next start only takes longer.
  }
}
