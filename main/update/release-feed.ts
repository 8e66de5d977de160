/** The published description of the newest release, a YAML file for each system and kind of processor. */
import { FAILSAFE_SCHEMA, load } from 'js-yaml'
import semver from 'semver'
import { isPlainRecord, type PlainRecord } from '#shared/plain-record.ts'
import { fetchSecurely, type Fetch } from './secure-fetch.ts'
import { UpdateError } from './update-error.ts'

const FEED_TIMEOUT_MS = 30_000

export type ReleaseFile = { readonly url: string; readonly sha512: string; readonly size: number; readonly signature: string }
export type Release = { readonly version: string; readonly files: readonly ReleaseFile[] }

export function feedFileName(platform: NodeJS.Platform, arch: string): string {
  const system = platform === 'win32' ? '' : platform === 'darwin' ? '-mac' : '-linux'
  return `latest${system}${arch === 'x64' ? '' : `-${arch}`}.yml`
}

function parseFeed(text: string): PlainRecord {
  try {
    // This schema leaves every value a text. Otherwise a version such as 1.10 would be read as the number 1.1.
    const feed = load(text, { schema: FAILSAFE_SCHEMA })
    return isPlainRecord(feed) ? feed : {}
  } catch {
    return {}
  }
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

export function parseReleaseFeed(text: string): Release | undefined {
  const feed = parseFeed(text)
  const version = semver.valid(textOf(feed.version))
  if (!version) return undefined
  const files = Array.isArray(feed.files) ? feed.files.filter(isPlainRecord) : []
  if (files.length === 0 && feed.path) files.push({ url: feed.path, sha512: feed.sha512, signature: feed.signature })
  return {
    version,
    files: files.map(({ url, sha512, size, signature }) => ({
      url: textOf(url),
      sha512: textOf(sha512),
      size: Math.max(0, Number(size) || 0),
      signature: textOf(signature),
    })),
  }
}

export async function fetchRelease(fetch: Fetch, feedBase: string): Promise<Release> {
  const address = `${feedBase.replace(/\/$/, '')}/${feedFileName(process.platform, process.arch)}`
  const response = await fetchSecurely(fetch, address, {
    headers: { 'cache-control': 'no-cache' },
    signal: AbortSignal.timeout(FEED_TIMEOUT_MS),
  })
  if (!response.ok) throw new UpdateError('network', `The update server answered ${response.status}`)
  const release = parseReleaseFeed(await response.text())
  // A login page has answered in place of the server.
  if (!release) throw new UpdateError('network', 'The update feed cannot be read')
  return release
}

/** The program can only install a ZIP archive of its own folder, and only with a digest to check it. */
export function pickPrimaryArtifact(release: Release): ReleaseFile | undefined {
  return release.files.find((file) => file.sha512 !== '' && file.url.toLowerCase().endsWith('.zip'))
}

/** The artifact's full address. Undefined when it is not on the site of the feed. */
export function resolveUpdateArtifactUrl(url: string, feedBase: string): string | undefined {
  const base = new URL(feedBase.endsWith('/') ? feedBase : `${feedBase}/`)
  if (!url || !URL.canParse(url, base.href)) return undefined
  const address = new URL(/^https?:/i.test(url) ? url : url.replace(/^\/+/, ''), base)
  const isOnSite = address.hostname === base.hostname || address.hostname.endsWith(`.${base.hostname}`)
  return address.protocol === 'https:' && isOnSite ? address.href : undefined
}
