/** The addresses of the pages, which all have one origin, and the files behind them. */
import path from 'node:path'

export const PAGE_HOST = 'orvelle.localhost'
export const PAGE_ORIGIN = `http://${PAGE_HOST}`
const INDEX_PATH = '/index.html'

/** What the browser asks for first. The host sends it on from here to the application's page, once that may be shown. */
export const FIRST_ADDRESS = `${PAGE_ORIGIN}/`

/** The address of the application's page; the fragment says which kind of window it is in. */
export function pageAddress(fragment: string): string {
  return `${PAGE_ORIGIN}${INDEX_PATH}${fragment && `#/${fragment}`}`
}

function pathOf(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined
  const url = new URL(address)
  if (url.origin !== PAGE_ORIGIN || url.username || url.password) return undefined
  try {
    return decodeURIComponent(url.pathname).replaceAll('\\', '/')
  } catch {
    return undefined
  }
}

export function isApplicationPage(address: string): boolean {
  return pathOf(address) === INDEX_PATH
}

/** The file behind an address, or undefined when the address leads anywhere but below the pages folder. */
export function pageFile(address: string, pagesFolder: string): string | undefined {
  const inside = pathOf(address)?.replace(/^\/+/, '')
  if (!inside || inside.includes('\0') || /^[a-z]:/i.test(inside) || inside.split('/').includes('..')) return undefined
  const file = path.resolve(pagesFolder, inside)
  return file.startsWith(path.resolve(pagesFolder) + path.sep) ? file : undefined
}
