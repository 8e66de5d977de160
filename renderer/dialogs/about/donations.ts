/** Makes the addresses for donations, which are paid in the browser on the payment provider's page. */
import { DONATION_CHECKOUT_LINK, DONATION_PRODUCT_IDS } from '#shared/settings/build-settings.ts'
import type { Locale } from '#shared/windows/locale.ts'

export type DonationTier = keyof typeof DONATION_PRODUCT_IDS

type Donations = { readonly checkoutLink: string; readonly productIds: Readonly<Record<DonationTier, string>> }

const BUILT: Donations = { checkoutLink: DONATION_CHECKOUT_LINK, productIds: DONATION_PRODUCT_IDS }

/** The address of the page for a donation. It is undefined if the build has no such page, or no price for the tier. */
export function getDonationUrl(locale: Locale, tier: DonationTier, { checkoutLink, productIds }: Donations = BUILT): string | undefined {
  const link = checkoutLink.trim()
  if (!link.startsWith('http') || !URL.canParse(link) || !productIds[tier]) return undefined
  const url = new URL(link)
  const parameters = {
    product_id: productIds[tier], locale, utm_source: 'orvelle', utm_medium: 'desktop_app', utm_campaign: 'donation', utm_content: tier,
  }
  for (const [name, value] of Object.entries(parameters)) url.searchParams.set(name, value)
  return url.href
}
