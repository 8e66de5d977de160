import { ChevronLeft, ChevronRight, Pin, PinOff } from 'lucide-react'
import type { ReactNode } from 'react'
import { IconButton } from '../../ui/index.ts'
import styles from './side-panel.module.css'

type SidePanelProps = {
  readonly side: 'left' | 'right'
  readonly open: boolean
  readonly onToggle: () => void
  readonly label: string
  readonly showLabel: string
  readonly hideLabel: string
  /** For a panel that opens again at the next start only if it is pinned. */
  readonly pin?: { readonly pinned: boolean; readonly onToggle: () => void; readonly pinLabel: string; readonly unpinLabel: string }
  /** The content is mounted only while the panel is open. */
  readonly children: ReactNode
}

/** A panel beside the images. It can be folded into a narrow strip. */
export function SidePanel({ side, open, onToggle, label, showLabel, hideLabel, pin, children }: SidePanelProps) {
  const pointsLeft = (side === 'left') === open
  return (
    <aside aria-label={label} tabIndex={-1} className={`${open ? styles.panel : styles.strip} ${styles[side]}`}>
      {/* The buttons stand in the same order in both forms, and so keep the focus when one of them changes the form. */}
      <IconButton
        label={open ? hideLabel : showLabel}
        icon={pointsLeft ? <ChevronLeft /> : <ChevronRight />}
        aria-expanded={open}
        className={open ? styles.handle : ''}
        onClick={onToggle}
      />
      {pin && (
        <IconButton
          label={pin.pinned ? pin.unpinLabel : pin.pinLabel}
          icon={pin.pinned ? <Pin /> : <PinOff />}
          pressed={pin.pinned}
          className={open ? styles.pin : ''}
          // The second click of a double one on the button that opens the panel lands here.
          onClick={({ detail }) => detail < 2 && pin.onToggle()}
        />
      )}
      {open ? (
        <div className={styles.content}>{children}</div>
      ) : (
        <span aria-hidden className={styles.name}>
          {label}
        </span>
      )}
    </aside>
  )
}
