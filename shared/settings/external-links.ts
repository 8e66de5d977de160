/** Decides which addresses outside the program a page may have the system open: those of the links that this build shows. */
import { DONATION_CHECKOUT_LINK, OTHER_PROJECT_URL, SOCIAL_NETWORK_URL, SUPPORT_EMAIL, WEBSITE_URL } from './build-settings.ts'

/** Host and pages both have URL, but no type library that they share declares it. */
declare const URL: new (address: string) => { readonly protocol: string; readonly hostname: string }

/** Answers an empty text for what is no address. */
function hostOf(address: string): string {
  try {
    return new URL(address).hostname
  } catch {
    return ''
  }
}

/** Each host allows its subdomains, too. The first is that of the shop, whose page an update notice names. */
const ALLOWED_EXTERNAL_HTTPS_HOSTS: readonly string[] = [
  'microsoft.com',
  ...[WEBSITE_URL, SOCIAL_NETWORK_URL, OTHER_PROJECT_URL, DONATION_CHECKOUT_LINK]
    .map((address) => hostOf(address).replace(/^www\./, ''))
    .filter(Boolean),
]

function isAllowedHttpsHost(host: string): boolean {
  const name = host.toLowerCase()
  return ALLOWED_EXTERNAL_HTTPS_HOSTS.some((domain) => name === domain || name.endsWith(`.${domain}`))
}

/**
 * The fields that a mail link may fill. Mail programs would also take further recipients from a link, and some attach
 * the user's files.
 */
const MAIL_FIELDS: readonly string[] = ['subject', 'body']

function isAllowedMailto(address: string): boolean {
  const [, recipient = '', fields] = /^mailto:([^\s<>"?#]+)(?:\?([^\s<>"]+))?$/i.exec(address) ?? []
  try {
    const names = fields?.split(/[&#]/).map((field) => decodeURIComponent(field.split('=', 1)[0] ?? '').toLowerCase()) ?? []
    return decodeURIComponent(recipient).trim().toLowerCase() === SUPPORT_EMAIL.toLowerCase() && names.every((name) => MAIL_FIELDS.includes(name))
  } catch {
    return false
  }
}

export function isAllowedExternalUrl(address: unknown): address is string {
  if (typeof address !== 'string') return false
  if (/^mailto:/i.test(address)) return isAllowedMailto(address)
  try {
    const { protocol, hostname } = new URL(address)
    return protocol === 'https:' && isAllowedHttpsHost(hostname)
  } catch {
    return false
  }
}
