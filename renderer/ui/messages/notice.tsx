import { CircleCheck, CircleX, Info, TriangleAlert, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { IconButton } from '../controls/button.tsx'
import styles from './notice.module.css'

const ICONS = { info: Info, calm: Info, success: CircleCheck, warning: TriangleAlert, error: CircleX }
type NoticeTone = keyof typeof ICONS

type NoticeProps = {
  readonly tone?: NoticeTone
  /** Errors are alerts, which a screen reader reads out at once. Other messages wait for their turn unless they are made alerts, too. */
  readonly role?: 'alert' | 'status'
  readonly children: ReactNode
  /** A way to go on, which usually is one quiet button. */
  readonly action?: ReactNode
  readonly onClose?: () => void
  readonly closeLabel?: string
}

/** A message that stands where the thing is that it is about. */
export function Notice({ tone = 'info', role = tone === 'error' ? 'alert' : 'status', children, action, onClose, closeLabel }: NoticeProps) {
  const Icon = ICONS[tone]
  return (
    <div role={role} className={`${styles.notice} ${styles[tone]}`}>
      <Icon aria-hidden className={styles.icon} />
      <div className={styles.text}>{children}</div>
      <div className={styles.buttons}>
        {action}
        {onClose && closeLabel && <IconButton label={closeLabel} icon={<X />} onClick={onClose} />}
      </div>
    </div>
  )
}
