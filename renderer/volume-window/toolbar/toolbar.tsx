import type { ReactNode } from 'react'
import { LogOut } from 'lucide-react'
import { Button } from '../../ui/index.ts'
import styles from './toolbar.module.css'

type ToolbarProps = { readonly label: string; readonly exitLabel: string; readonly onExit: () => void; readonly children: ReactNode }

/** The row above the views. What does not fit goes on in a second one. */
export function Toolbar({ label, exitLabel, onExit, children }: ToolbarProps) {
  return (
    // A press leaves the keyboard with the views, whose keys hold on whatever was pressed last.
    <header role="toolbar" aria-label={label} className={styles.toolbar} onMouseDown={(event) => event.preventDefault()}>
      {children}
      <Button icon={<LogOut />} className={styles.exit} onClick={onExit}>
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
