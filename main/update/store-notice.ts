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

function parseStoreLatestFeed(feed: unknown): { version: string; storeUrl: string } | undefined {
  if (!isPlainRecord(feed)) return undefined
  const { version, storeUrl } = feed
  if (typeof version !== 'string' || typeof storeUrl !== 'string') return undefined
  const parsed = { version: version.trim(), storeUrl: storeUrl.trim() }
  return semver.valid(parsed.version) && /^\d/.test(parsed.version) && isAllowedStoreUrl(parsed.storeUrl) ? parsed : undefined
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
  return semver.gt(offered.version, currentVersion) ? { ...offered, channel: 'store' } : undefined
}
