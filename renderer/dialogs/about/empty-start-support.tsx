import { Heart } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Button, useLocale } from '../../ui/index.ts'
import { getDonationUrl, type DonationTier } from './donations.ts'
import styles from './empty-start-support.module.css'

const TIERS = [
  ['tier1', 'donateTier1'],
  ['tier2', 'donateTier2'],
  ['custom', 'donateCustom'],
] as const satisfies readonly (readonly [DonationTier, string])[]

/** Asks for donations at the foot of the start screen. It is empty in builds without a checkout page. */
export function EmptyStartSupport() {
  const { t } = useTranslation()
  const { locale } = useLocale()
  const offers = TIERS.flatMap(([tier, label]) => {
    const url = getDonationUrl(locale, tier)
    return url ? [{ tier, label, url }] : []
  })
  if (offers.length === 0) return null
  return (
    <section className={styles.support}>
      <h2>
        <Heart aria-hidden />
        {t('emptyStart.support.title')}
      </h2>
      <p>{t('emptyStart.support.intro')}</p>
      <div>
        {offers.map(({ tier, label, url }) => (
          <Button key={tier} variant={tier === 'tier2' ? 'primary' : 'plain'} className={`${styles.tier} ${styles[tier]}`} onClick={() => void vexa.openExternal(url)}>
            {t(`emptyStart.support.${label}`)}
            <small>{t('emptyStart.support.tierLabel')}</small>
          </Button>
        ))}
      </div>
    </section>
  )
}
