import { ChevronDown, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, IconButton } from '../../ui/index.ts'
import styles from './tool-strip.module.css'

type StripSectionProps = {
  readonly id: string
  readonly name: string
  readonly icon: LucideIcon
  readonly isOpen: boolean
  /** The tool in use is one of its own. */
  readonly isCurrent: boolean
  readonly onToggle: () => void
  readonly children: ReactNode
}

/** Its name, and while it is open its tools as icons below. */
export function SectionInPlace({ id, name, isOpen, onToggle, children }: StripSectionProps) {
  return (
    <div>
      <Button variant="quiet" className={styles.header} aria-expanded={isOpen} onClick={onToggle}>
        {name}
        <ChevronDown aria-hidden />
      </Button>
      {isOpen && (
        <div className={styles.icons} data-section={id}>
          {children}
        </div>
      )}
    </div>
  )
}

/** Its icon, and while it is open a panel with its tools in words, next to the strip. */
export function SectionBeside({ id, name, icon: Icon, isOpen, isCurrent, onToggle, children }: StripSectionProps) {
  return (
    <>
      <IconButton
        label={name}
        icon={<Icon />}
        className={isCurrent ? styles.current : ''}
        aria-expanded={isOpen}
        onClick={onToggle}
      />
      {isOpen && (
        <div role="dialog" aria-label={name} className={styles.flyout}>
          <h3 className={styles.title}>{name}</h3>
          <div className={styles.rows} data-section={id}>
            {children}
          </div>
        </div>
      )}
    </>
  )
}
