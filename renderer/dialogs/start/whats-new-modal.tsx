/*
 * Lists what a version brings, with a way to the help and a checkbox that ends such notices for
 * good. Each way out runs `finish`, so a tick is kept however the dialog is closed, unlike in the
 * dialog with the tips. takeWhatsNewDecision has its own record of the notice as shown, so none is
 * written here.
 */
import { Box, Sparkles, Waypoints } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, Dialog } from '../../ui/index.ts'
import { NotAgain } from './not-again.tsx'
import styles from './notice-list.module.css'
import { markWhatsNewHidden } from './whats-new.ts'

/**
 * The parts form the translation keys: "volume" and "b1" give `whatsNewModal.volume.b1`. A bullet
 * that exists only in the translations is not shown. When the content changes,
 * WHATS_NEW_CONTENT_ID must change too, or whoever has seen the present notice will not get the
 * new one.
 */
const FEATURES = [
  { id: 'volume', icon: Box, bullets: ['b1', 'b2', 'b3', 'b4', 'b5'] },
  { id: 'tof', icon: Waypoints, bullets: ['b1', 'b2', 'b3'] },
] as const

type WhatsNewModalProps = {
  readonly version: string
  readonly onClose: () => void
  readonly onOpenHelp: () => void
}

export function WhatsNewModal({ version, onClose, onOpenHelp }: WhatsNewModalProps) {
  const { t } = useTranslation()
  const [isHidden, setIsHidden] = useState(false)
  // Stores the tick before `onClose`, which may unmount the dialog.
  const finish = () => {
    if (isHidden) markWhatsNewHidden()
    onClose()
  }
  return (
    <Dialog
      title={
        <>
          <Sparkles aria-hidden />
          {t('whatsNewModal.title')}
        </>
      }
      width="medium"
      onClose={finish}
      closesOnBackdrop={false}
      actions={
        <>
          <NotAgain label={t('whatsNewModal.doNotShowAgain')} checked={isHidden} onChange={setIsHidden} />
          <Button
            onClick={() => {
              // The tick is stored and `onClose` has been called before the help opens.
              finish()
              onOpenHelp()
            }}
          >
            {t('whatsNewModal.openHelp')}
          </Button>
          <Button variant="primary" data-first-stop onClick={finish}>
            {t('whatsNewModal.close')}
          </Button>
        </>
      }
    >
      <p className={styles.small}>{t('whatsNewModal.version', { version })}</p>
      <ul role="list" className={styles.list}>
        {FEATURES.map(({ id, icon: Icon, bullets }) => (
          <li key={id}>
            <Icon aria-hidden />
            <div>
              <h3>{t(`whatsNewModal.${id}.title`)}</h3>
              <p>{t(`whatsNewModal.${id}.intro`)}</p>
              <ul>
                {bullets.map((bullet) => (
                  <li key={bullet}>{t(`whatsNewModal.${id}.${bullet}` as 'whatsNewModal.tof.b1')}</li>
                ))}
              </ul>
            </div>
          </li>
        ))}
      </ul>
    </Dialog>
  )
}
