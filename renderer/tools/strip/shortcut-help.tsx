import { createPortal } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { Button, Dialog, keysOf, pressLabel, useKeys } from '../../ui/index.ts'
import styles from './shortcut-help.module.css'

export function ShortcutHelp({ onClose }: { readonly onClose: () => void }) {
  const { t } = useTranslation('viewer')
  // The strip is dark in both themes, since it lies on the image. The dialog covers the window and is like all others.
  return createPortal(
    <Dialog title={t('shortcuts.title')} onClose={onClose} actions={<Button onClick={onClose}>{t('shortcuts.close')}</Button>}>
      <ShortcutList onClose={onClose} />
    </Dialog>,
    document.body,
  )
}

function ShortcutList({ onClose }: { readonly onClose: () => void }) {
  const { t } = useTranslation('viewer')
  useKeys('cell', { help: onClose })
  return (
    <dl className={styles.list}>
      {keysOf('cell').map(([name, { presses, text, label }]) => text && (
        <div key={name}>
          <dt>{t(text)}</dt>
          <dd>
            <kbd>{label ? t(label) : pressLabel(presses[0] ?? '', t)}</kbd>
          </dd>
        </div>
      ))}
    </dl>
  )
}
