import { CircleHelp, X } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { reportUsage } from '../../analytics/index.ts'
import { Button, IconButton, Popover } from '../../ui/index.ts'
import styles from './curved-mpr-toolbar.module.css'
import { markCurvedMprHelpSeen, readCurvedMprHelpSeen } from './help-seen.ts'

const HELP_STEPS = ['1', '2', '3', '4', '5'] as const

/** Opens by itself with each window until the user has closed it once. */
export function HelpPopover() {
  const { t } = useTranslation('viewer')
  const [isOpen, setOpen] = useState(() => !readCurvedMprHelpSeen())
  const change = (next: boolean) => {
    if (next) reportUsage({ type: 'featureUsed', feature: 'curved_mpr_help' })
    else markCurvedMprHelpSeen()
    setOpen(next)
  }
  return (
    <Popover
      id="curved-mpr-help-panel"
      label={t('curvedMpr.help.title')}
      open={isOpen}
      onOpenChange={change}
      trigger={<IconButton label={t('curvedMpr.help.button')} icon={<CircleHelp />} caption={t('curvedMpr.help.button')} />}
    >
      <div className={styles.help}>
        <header>
          <h2>{t('curvedMpr.help.title')}</h2>
          <IconButton label={t('curvedMpr.help.dismiss')} icon={<X />} onClick={() => change(false)} />
        </header>
        <ol>
          {HELP_STEPS.map((step) => (
            <li key={step}>{t(`curvedMpr.help.steps.${step}`)}</li>
          ))}
        </ol>
        <Button variant="primary" onClick={() => change(false)}>
          {t('curvedMpr.help.dismiss')}
        </Button>
      </div>
    </Popover>
  )
}
