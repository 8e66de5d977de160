/** The published description of the newest release: `latest.yml` and its kin. */
import semver from 'semver'

export type ReleaseFile = { readonly url: string; readonly sha512: string; readonly size: number }
export type Release = { readonly version: string; readonly files: readonly ReleaseFile[] }

export function feedFileName(platform: NodeJS.Platform, arch: string): string {
  if (platform === 'win32') return 'latest.yml'
  if (platform === 'darwin') return 'latest-mac.yml'
  return arch === 'x64' ? 'latest-linux.yml' : `latest-linux-${arch}.yml`
}

/** Reads the few forms that such a file has; free text in it, such as release notes, cannot pass for a file. */
export function parseReleaseFeed(text: string): Release | undefined {
  const top: Record<string, string> = {}
  const files: Record<string, string>[] = []
  let section = ''
  for (const line of text.split(/\r?\n/)) {
    const [, indent, item, key, quoted] = /^(\s*)(- +)?(\w+):\s*(.*?)\s*$/.exec(line) ?? []
    if (key === undefined || quoted === undefined) continue
    const value = quoted.replace(/^(['"])(.*)\1$/, '$2')
    if (!indent && !item) {
      section = key
      top[key] = value
    } else if (section === 'files') {
      if (item) files.push({})
      const file = files.at(-1)
      if (file) file[key] = value
    }
  }
  const version = semver.valid(top.version)
  if (!version) return undefined
  if (files.length === 0 && top.path) files.push({ url: top.path, sha512: top.sha512 ?? '' })
  return {
    version,
    files: files.map(({ url = '', sha512 = '', size }) => ({ url, sha512, size: Math.max(0, Number(size) || 0) })),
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
