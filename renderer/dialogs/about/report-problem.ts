/** Prepares a mail to the makers of the program. */
import { SUPPORT_EMAIL } from '#shared/settings/build-settings.ts'

const NAMES: Readonly<Record<string, string>> = { win32: 'Windows', darwin: 'macOS', linux: 'Linux' }

/** Describes the operating system, which the makers need to know. */
export function formatOsLabel(platform: string, release = ''): string {
  return `${NAMES[platform] ?? (platform || 'unknown')} ${release.trim()}`.trim()
}

export function buildReportProblemMailto(subject: string, body: string): string {
  // Mail programs would show a plus sign instead of a blank.
  return `mailto:${SUPPORT_EMAIL}?${new URLSearchParams({ subject, body }).toString().replaceAll('+', '%20')}`
}
