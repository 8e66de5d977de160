/** The addresses outside the program, and which of them a page may have the system open. */

export const WEBSITE_URL = 'https://orvelle.example'
export const SUPPORT_EMAIL = 'support@orvelle.example'

/** Each with all its subdomains. A new link to elsewhere needs its domain here. */
const ALLOWED_EXTERNAL_HTTPS_HOSTS: readonly string[] = ['orvelle.example', 'microsoft.com']

/** Host and pages both have it, but no type library that both share. */
declare const URL: new (address: string) => { readonly protocol: string; readonly hostname: string }

function isAllowedHttpsHost(host: string): boolean {
  const name = host.toLowerCase()
  return ALLOWED_EXTERNAL_HTTPS_HOSTS.some((domain) => name === domain || name.endsWith(`.${domain}`))
}

/** Mail programs also take further recipients from a link, and some take files of the user's to attach. */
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
