/*
 * Explains each entry of TIPS in a dialog and lets the user switch the dialog off for good. The
 * tick lives in local state and is stored only on confirmation; shouldShowMultiViewportTips reads
 * that mark when the layout changes.
 */
import { Crosshair, Link2, LocateFixed } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, Dialog } from '../../ui/index.ts'
import { markMultiViewportTipsHidden } from './multi-viewport-tips.ts'
import { NotAgain } from './not-again.tsx'
import styles from './notice-list.module.css'

/**
 * The id leads to all texts of a tip: "linkedScroll" gives the heading `layout.linkedScrollLabel`
 * and the `what`, `when` and `eligibility` under `multiViewportTips.linkedScroll`. A new tip needs
 * all four. The order here is the order on the screen.
 */
const TIPS = [
  ['linkedScroll', Link2],
  ['referenceLines', Crosshair],
  ['linked3DCursor', LocateFixed],
] as const

/** Explains the switches that connect several cells. */
export function MultiViewportTipsModal({ onClose }: { readonly onClose: () => void }) {
  const { t } = useTranslation('viewer')
  const [isHidden, setIsHidden] = useState(false)
  // Runs for the OK button alone. The dialog's own `onClose` bypasses it, so a tick is then
  // dropped and the tips come again the next time that one cell becomes several.
  const confirm = () => {
    if (isHidden) markMultiViewportTipsHidden()
    onClose()
  }
  return (
    <Dialog
      title={t('multiViewportTips.title')}
      describedBy="tips-intro"
      width="medium"
      onClose={onClose}
      closesOnBackdrop={false}
      actions={
        <>
          <NotAgain label={t('multiViewportTips.doNotShowAgain')} checked={isHidden} onChange={setIsHidden} />
          <Button variant="primary" data-first-stop onClick={confirm}>
            {t('multiViewportTips.ok')}
          </Button>
        </>
      }
    >
      <p id="tips-intro">{t('multiViewportTips.intro')}</p>
      <ul role="list" className={styles.list}>
        {TIPS.map(([id, Icon]) => (
          <li key={id}>
            <Icon aria-hidden />
            <div>
              <h3>{t(`layout.${id}Label`)}</h3>
              <p>{t(`multiViewportTips.${id}.what`)}</p>
              <p>{t(`multiViewportTips.${id}.when`)}</p>
              <p className={styles.small}>{t(`multiViewportTips.${id}.eligibility`)}</p>
            </div>
          </li>
        ))}
      </ul>
      <p className={styles.small}>{t('multiViewportTips.notes')}</p>
    </Dialog>
  )
}
