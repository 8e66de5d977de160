/*
 * Shows the privacy points, the disclaimer and the licence notice over a blurred page. `onClose`
 * does nothing and the backdrop does not close the dialog, so the accept button is the one control
 * that calls back. Nothing is stored here: recording the acceptance is left to `onAccept`.
 */
import { ShieldCheck } from 'lucide-react'
import { Trans, useTranslation } from 'react-i18next'
import { Wordmark } from '../../splash/index.ts'
import { Button, Dialog } from '../../ui/index.ts'
import styles from './first-launch-modal.module.css'

/** The first thing that a new user reads. It can only be closed by accepting it. */
export function FirstLaunchModal({ onAccept }: { readonly onAccept: () => void }) {
  const { t } = useTranslation()
  // The array serves only to count the points. Each one is looked up again by its index through
  // Trans, which turns the strong tags of the text into elements, where plain `t` would show them
  // as text. The translation must be an array, since `map` would throw on a string.
  const bullets = t('firstLaunch.privacyBullets', { returnObjects: true })
  return (
    <Dialog
      title={<Wordmark />}
      describedBy="first-launch-privacy"
      width="medium"
      className={styles.dialog ?? ''}
      onClose={() => {}}
      closesOnBackdrop={false}
      blursPage
    >
      <p className={styles.tagline}>{t('tagline')}</p>
      <section id="first-launch-privacy" className={styles.privacy}>
        <ShieldCheck aria-hidden />
        <div>
          <h3>{t('firstLaunch.privacyTitle')}</h3>
          <ul>
            {bullets.map((_, index) => (
              <li key={index}>
                <Trans i18nKey={`firstLaunch.privacyBullets.${index}` as never} components={{ strong: <strong /> }} />
              </li>
            ))}
          </ul>
        </div>
      </section>
      <p>
        <Trans i18nKey="firstLaunch.disclaimer" components={{ strong: <strong /> }} />
      </p>
      <p className={styles.small}>{t('firstLaunch.eulaNotice')}</p>
      <Button variant="primary" className={styles.accept ?? ''} data-first-stop onClick={onAccept}>
        {t('firstLaunch.accept')}
      </Button>
    </Dialog>
  )
}
