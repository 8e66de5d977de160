/** A mail to the makers. */
import { SUPPORT_EMAIL } from '#shared/settings/build-settings.ts'

const NAMES: Readonly<Record<string, string>> = { win32: 'Windows', darwin: 'macOS', linux: 'Linux' }

/** What they need to know of the computer. */
export function formatOsLabel(platform: string, release = ''): string {
  return `${NAMES[platform] ?? (platform || 'unknown')} ${release.trim()}`.trim()
}

export function buildReportProblemMailto(subject: string, body: string): string {
  // Mail programs take a plus sign for itself.
  return `mailto:${SUPPORT_EMAIL}?${new URLSearchParams({ subject, body }).toString().replaceAll('+', '%20')}`
}
