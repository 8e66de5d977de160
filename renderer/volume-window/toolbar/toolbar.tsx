import type { MouseEvent, ReactNode } from 'react'
import { LogOut } from 'lucide-react'
import { Button, tooltip } from '../../ui/index.ts'
import styles from './toolbar.module.css'

type ToolbarProps = {
  readonly label: string
  /** What the mouse and the keys do in the views, where there is room to say it. */
  readonly hint?: string
  /** How something that the user asked for has ended, to be seen however little room there is. */
  readonly message?: string
  readonly exitLabel: string
  readonly onExit: () => void
  readonly children: ReactNode
}

/**
 * A press leaves the keyboard with the views, whatever was pressed last, and takes it from a field that was typed into.
 * Menus and panels, which are no part of the row, take it.
 */
function leaveFocus(event: MouseEvent<HTMLElement>): void {
  if (!event.currentTarget.contains(event.target as Node)) return
  event.preventDefault()
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur()
}

/** The row above the views. What does not fit goes on in a second one. */
export function Toolbar({ label, hint = '', message, exitLabel, onExit, children }: ToolbarProps) {
  return (
    <header role="toolbar" aria-label={label} className={styles.toolbar} onMouseDown={leaveFocus}>
      {children}
      <div role="status" className={message ? styles.message : styles.hint} {...(hint && tooltip(message ?? hint))}>
        <span>{message ?? hint}</span>
      </div>
      <Button icon={<LogOut />} onClick={onExit}>
        {exitLabel}
      </Button>
    </header>
  )
}

export function ToolGroup({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <div role="group" aria-label={label} className={styles.group}>
      {children}
    </div>
  )
}
