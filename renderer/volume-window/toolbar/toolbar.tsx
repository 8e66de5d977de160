import type { MouseEvent, ReactNode, Ref } from 'react'
import { LogOut } from 'lucide-react'
import { Button, IconButton, tooltip, withEveryTooltip } from '../../ui/index.ts'
import styles from './toolbar.module.css'

type ToolbarProps = {
  readonly ref?: Ref<HTMLElement>
  readonly className?: string
  readonly label: string
  /** What the mouse and the keys do in the views. It is hidden where there is no room. */
  readonly hint?: string
  /** The result of something that the user has asked for. It takes the place of the hint, or a box below the buttons where that is hidden. */
  readonly message?: string
  /** When the groups of buttons have their names written beside them. Without it they never do. */
  readonly groupNames?: 'always' | 'in wide windows'
  /** Whether tooltips appear also on buttons that show the same text themselves. */
  readonly hasEveryTooltip?: boolean
  readonly exitLabel: string
  /** Shows the exit as an icon alone. */
  readonly isExitFolded?: boolean
  readonly onExit: () => void
  /** The group of buttons that goes with the exit into a further row. */
  readonly lastGroup?: ReactNode
  readonly children: ReactNode
}

/**
 * Pressing a button does not take the keyboard away from the views, and a text field gives it up. Presses in menus and
 * panels arrive here too, since React passes events on from portals, but those need the keyboard.
 */
function leaveFocus(event: MouseEvent<HTMLElement>): void {
  if (!event.currentTarget.contains(event.target as Node)) return
  event.preventDefault()
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur()
}

/** The row above the views. If the buttons need more room, they continue in a second row. */
export function Toolbar({
  ref, className = '', label, hint, message, groupNames, hasEveryTooltip, exitLabel, isExitFolded = false, onExit, lastGroup, children,
}: ToolbarProps) {
  return (
    <header
      ref={ref} role="toolbar" aria-label={label} className={`${styles.toolbar} ${className}`} data-group-names={groupNames}
      onMouseDown={leaveFocus} {...(hasEveryTooltip && withEveryTooltip)}
    >
      {children}
      <div className={styles.end}>
        {lastGroup}
        {hint && (
          <div role="status" className={styles.hint}>
            <span className={message && styles.message} {...tooltip(message ?? hint)}>{message ?? hint}</span>
          </div>
        )}
        {isExitFolded ? (
          <IconButton label={exitLabel} icon={<LogOut />} onClick={onExit} />
        ) : (
          <Button onClick={onExit} {...tooltip(exitLabel)}>
            {exitLabel}
          </Button>
        )}
      </div>
    </header>
  )
}

/** A single button that belongs to no group has a place of its own between them, without a name. */
export function ToolGroup({ label, children }: { readonly label?: string; readonly children: ReactNode }) {
  return (
    <div role={label && 'group'} aria-label={label} className={styles.group}>
      {label && <span aria-hidden className={styles.name}>{label}</span>}
      {children}
    </div>
  )
}
