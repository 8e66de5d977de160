/**
 * Everything that is fixed when the program is built: switches, addresses, keys. A feature whose setting is empty is
 * not shown and does nothing. A release gives its own values in a JSON file that ORVELLE_BUILD_SETTINGS names while the
 * program is built; keys stand only there.
 */
declare const BUILD_SETTINGS: Readonly<Record<string, unknown>>

const given = typeof BUILD_SETTINGS === 'undefined' ? {} : BUILD_SETTINGS

function setting<T extends string | boolean>(name: string, otherwise: T): T {
  const value = given[name]
  return typeof value === typeof otherwise ? (value as T) : otherwise
}

export const CURVED_MPR_ENABLED = setting<boolean>('CURVED_MPR_ENABLED', true)
export const VOLUME_MEASURE_ENABLED = setting<boolean>('VOLUME_MEASURE_ENABLED', true)
export const SEGMENTATION_ENABLED = setting<boolean>('SEGMENTATION_ENABLED', false)

/** Texts of the program name this address and this mailbox, so no build can do without them. */
export const WEBSITE_URL = setting<string>('WEBSITE_URL', 'https://orvelle.example')
export const SUPPORT_EMAIL = setting<string>('SUPPORT_EMAIL', 'support@orvelle.example')

export const SOCIAL_NETWORK_URL = setting<string>('SOCIAL_NETWORK_URL', '')
export const OTHER_PROJECT_URL = setting<string>('OTHER_PROJECT_URL', '')

/** Where donations are paid, and what the payment provider calls each amount. */
export const DONATION_CHECKOUT_LINK = setting<string>('DONATION_CHECKOUT_LINK', '')
export const DONATION_PRODUCT_IDS = {
  tier1: setting<string>('DONATION_PRODUCT_TIER1', ''),
  tier2: setting<string>('DONATION_PRODUCT_TIER2', ''),
  custom: setting<string>('DONATION_PRODUCT_CUSTOM', ''),
}

/** Without a key there are no statistics. With a key, they go to the relay and nowhere else. */
export const ANALYTICS_PROJECT_KEY = setting<string>('ANALYTICS_PROJECT_KEY', '').trim()
export const DESKTOP_ANALYTICS_RELAY = setting<string>('DESKTOP_ANALYTICS_RELAY', `${WEBSITE_URL}/relay-desktop`)

/** Where this build is published. An empty setting leaves it to the environment variable that the host reads. */
const BUILD_DISTRIBUTION = setting<string>('BUILD_DISTRIBUTION', 'web')

type DistributionChannel = 'web' | 'store'

/** A shop updates the copies that it has sold; everywhere else the program updates itself. */
export function resolveDistributionChannel(environment = ''): DistributionChannel {
  return (BUILD_DISTRIBUTION.trim() || environment.trim() || 'web').toLowerCase() === 'store' ? 'store' : 'web'
}

/** Where newer versions are announced. Empty where this build is not updated over the network. */
export const UPDATE_FEED_BASE_URL = setting<string>('UPDATE_FEED_BASE_URL', '')
/**
 * Confirms who has published a newer version. Without it the program does not update itself. It is the middle line of what
 * `openssl pkey -pubout` prints for the Ed25519 key with which releases are signed.
 */
export const UPDATE_PUBLIC_KEY = setting<string>('UPDATE_PUBLIC_KEY', '').trim()
export const STORE_FEED_URL = setting<string>('STORE_FEED_URL', '')
