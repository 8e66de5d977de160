/** The published description of the newest release: `latest.yml` and its kin. */
import { FAILSAFE_SCHEMA, load } from 'js-yaml'
import semver from 'semver'
import { isPlainRecord, type PlainRecord } from '#shared/plain-record.ts'

export type ReleaseFile = { readonly url: string; readonly sha512: string; readonly size: number }
export type Release = { readonly version: string; readonly files: readonly ReleaseFile[] }

export function feedFileName(platform: NodeJS.Platform, arch: string): string {
  if (platform === 'win32') return 'latest.yml'
  if (platform === 'darwin') return 'latest-mac.yml'
  return arch === 'x64' ? 'latest-linux.yml' : `latest-linux-${arch}.yml`
}

function parseFeed(text: string): PlainRecord {
  try {
    // Every value stays the text that it is: a version such as 1.10 is no number.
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
  if (files.length === 0 && feed.path) files.push({ url: feed.path, sha512: feed.sha512 })
  return {
    version,
    files: files.map(({ url, sha512, size }) => ({ url: textOf(url), sha512: textOf(sha512), size: Math.max(0, Number(size) || 0) })),
  }
}

/** What this program can install by itself: its own folder, zipped, with a digest to prove it. */
export function pickPrimaryArtifact(release: Release): ReleaseFile | undefined {
  return release.files.find((file) => file.sha512 !== '' && file.url.toLowerCase().endsWith('.zip'))
}

/** The artifact's full address; none when it is not on the feed's own site. */
export function resolveUpdateArtifactUrl(url: string, feedBase: string): string | undefined {
  const base = new URL(feedBase.endsWith('/') ? feedBase : `${feedBase}/`)
  if (!url || !URL.canParse(url, base.href)) return undefined
  const address = new URL(/^https?:/i.test(url) ? url : url.replace(/^\/+/, ''), base)
  const isOnSite = address.hostname === base.hostname || address.hostname.endsWith(`.${base.hostname}`)
  return address.protocol === 'https:' && isOnSite ? address.href : undefined
}
