/** A copy from the system's app store is updated by the store. The program only tells the user that a newer version exists. */
import semver from 'semver'
import { isPlainRecord } from '#shared/plain-record.ts'
import type { UpdateNotice } from '#shared/windows/window-records.ts'
import { fetchSecurely, type Fetch } from './secure-fetch.ts'

const FEED_TIMEOUT_MS = 12_000

/** Only a page of the store may be opened, never a file to download. */
function isAllowedStoreUrl(address: string): boolean {
  if (!URL.canParse(address) || /\.exe(?:$|\?)/i.test(address) || /setup\./i.test(address)) return false
  const { protocol, hostname } = new URL(address)
  return protocol === 'https:' && hostname === 'apps.microsoft.com'
}

/** Versions in the store have a fourth number, which says nothing and which `semver` refuses. */
const releaseOf = (version: string) => (/^\d+\.\d+\.\d+/.test(version) ? semver.coerce(version, { includePrerelease: true }) : null)

function parseStoreLatestFeed(feed: unknown): { release: semver.SemVer; notice: UpdateNotice } | undefined {
  if (!isPlainRecord(feed) || typeof feed.version !== 'string' || typeof feed.storeUrl !== 'string') return undefined
  const [version, storeUrl] = [feed.version.trim(), feed.storeUrl.trim()]
  const release = releaseOf(version)
  return release && isAllowedStoreUrl(storeUrl) ? { release, notice: { version, storeUrl, channel: 'store' } } : undefined
}

export async function findStoreNotice(fetch: Fetch, feedUrl: string, currentVersion: string): Promise<UpdateNotice | undefined> {
  let feed: unknown
  try {
    const response = await fetchSecurely(fetch, feedUrl, {
      headers: { accept: 'application/json', 'cache-control': 'no-cache' },
      signal: AbortSignal.timeout(FEED_TIMEOUT_MS),
    })
    if (!response.ok) return undefined
    feed = await response.json()
  } catch (error) {
    console.warn('[storeUpdateNotify] feed fetch failed', error)
    return undefined
  }
  const offered = parseStoreLatestFeed(feed)
  if (!offered) {
    console.warn('[storeUpdateNotify] invalid store-latest.json')
    return undefined
  }
  return semver.gt(offered.release, currentVersion) ? offered.notice : undefined
}
