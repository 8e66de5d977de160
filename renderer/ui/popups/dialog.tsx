import { X } from 'lucide-react'
import { useId, type ReactNode } from 'react'
import { IconButton } from '../controls/button.tsx'
import styles from './dialog.module.css'
import { Modal } from './modal.tsx'

type DialogProps = {
  readonly title: ReactNode
  /** Called for Escape, the close button and a press on the backdrop. */
  readonly onClose: () => void
  /** The name of the close button at the top right. Without it there is no such button. */
  readonly closeLabel?: string
  readonly width?: 'small' | 'medium' | 'large'
  /** Set it to false where a stray press would lose something, such as typed text or a running export. */
  readonly closesOnBackdrop?: boolean
  /** Set it to false where the user must answer with a button or leave with a press beside the dialog. */
  readonly closesOnEscape?: boolean
  /** For dialogs that have nothing to do with what lies behind them. */
  readonly blursPage?: boolean
  /** Buttons at the lower right, the main one last. */
  readonly actions?: ReactNode
  /** For a message that screen readers read out at once: the ids of its title and its text. */
  readonly alert?: { readonly titleId: string; readonly textId: string }
  /** The id of the text that describes the dialog. */
  readonly describedBy?: string
  /** For a dialog that only shows how far some work has come. */
  readonly isBusy?: boolean
  readonly className?: string
  readonly children?: ReactNode
}

/** The dialog is open as long as it is mounted. Then the focus returns to where it was before. */
export function Dialog({
  title, onClose, closeLabel, width = 'small', closesOnBackdrop = true, closesOnEscape = true, blursPage = false, actions, alert, describedBy, isBusy, className = '', children,
}: DialogProps) {
  const ownTitleId = useId()
  const titleId = alert?.titleId ?? ownTitleId
  return (
    <Modal
      role={alert && 'alertdialog'}
      aria-labelledby={titleId}
      aria-describedby={alert?.textId ?? describedBy}
      aria-busy={isBusy}
      className={`${styles.dialog} ${styles[width]} ${blursPage ? styles.blurring : ''} ${className}`}
      onClose={onClose}
      closesOnBackdrop={closesOnBackdrop}
      closesOnEscape={closesOnEscape}
    >
      <div className={styles.box}>
        <header className={styles.header}>
          <h2 id={titleId}>{title}</h2>
          {closeLabel && <IconButton label={closeLabel} icon={<X />} onClick={onClose} />}
        </header>
        <div className={styles.body}>{children}</div>
        {actions && <footer className={styles.actions}>{actions}</footer>}
      </div>
    </Modal>
  )
}
