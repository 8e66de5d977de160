import { AtSign, ExternalLink, Globe, Heart, ShieldCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { Trans, useTranslation } from 'react-i18next'
import { OTHER_PROJECT_URL, SOCIAL_NETWORK_URL, WEBSITE_URL } from '#shared/settings/build-settings.ts'
import { Wordmark } from '../../splash/index.ts'
import { Button, Dialog, useLocale } from '../../ui/index.ts'
import { version } from '../../../package.json'
import styles from './about-modal.module.css'
import { ClearLocalData } from './clear-local-data.tsx'

const THIS_YEAR = new Date().getFullYear()

type AboutModalProps = {
  readonly onClose: () => void
  /** Rejects when something could not be deleted. */
  readonly onClearLocalData: () => Promise<void>
}

/** Tells what the program is, who made it and what it stores, and clears what it has stored. */
export function AboutModal({ onClose, onClearLocalData }: AboutModalProps) {
  const { t } = useTranslation()
  const isWindows = navigator.platform.startsWith('Win')
  return (
    <Dialog
      title={<Trans i18nKey="slogan" components={{ emphasis: <em className={styles.emphasis} /> }} />}
      width="medium"
      closeLabel={t('about.close')}
      blursPage
      onClose={onClose}
    >
      <div className={styles.program}>
        <Wordmark />
        <span>{t('about.version', { version })}</span>
      </div>
      <p className={styles.creator}>
        <strong>{t('about.creatorName')}</strong>
        <br />
        {t('about.creatorAffiliation')}
      </p>
      <p>{t(isWindows ? 'about.description' : 'about.descriptionElsewhere')}</p>
      <p className={styles.privacy}>
        <ShieldCheck aria-hidden />
        <span>{t('about.privacy')}</span>
      </p>
      <Links />
      <ClearLocalData onClear={onClearLocalData} onCleared={onClose} />
      <p className={styles.disclaimer}>{t('about.disclaimer')}</p>
      <p className={styles.copyright}>{t('about.copyright', { year: THIS_YEAR })}</p>
    </Dialog>
  )
}

/** Shows only links for which the build has an address. */
function Links() {
  const { t } = useTranslation()
  const { locale } = useLocale()
  return (
    <>
      {OTHER_PROJECT_URL && (
        <section className={styles.project}>
          <h3>{t('about.otherProjects')}</h3>
          <Button className={styles.projectLink ?? ''} onClick={() => void vexa.openExternal(OTHER_PROJECT_URL)}>
            <span>
              <strong>{t('about.otherProjectName')}</strong>
              <br />
              {t('about.otherProjectDescription')}
            </span>
            <ExternalLink />
          </Button>
        </section>
      )}
      <div className={styles.tiles}>
        {SOCIAL_NETWORK_URL && <LinkTile icon={<AtSign />} tone="rose" label={t('about.instagramShort')} address={SOCIAL_NETWORK_URL} />}
        <LinkTile icon={<Globe />} tone="blue" label={t('about.websiteShort')} address={WEBSITE_URL} />
        <LinkTile icon={<Heart />} tone="emerald" label={t('about.sponsorShort')} address={`${WEBSITE_URL}/${locale}/sponsor/`} />
      </div>
    </>
  )
}

type LinkTileProps = { readonly icon: ReactNode; readonly tone: 'rose' | 'blue' | 'emerald'; readonly label: string; readonly address: string }

function LinkTile({ icon, tone, label, address }: LinkTileProps) {
  return (
    <Button icon={icon} className={`${styles.tile} ${styles[tone]}`} onClick={() => void vexa.openExternal(address)}>
      {label}
    </Button>
  )
}
