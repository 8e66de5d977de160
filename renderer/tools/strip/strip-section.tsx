import { ChevronDown, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, IconButton } from '../../ui/index.ts'
import styles from './tool-strip.module.css'

type StripSectionProps = {
  readonly id: string
  readonly name: string
  readonly icon: LucideIcon
  readonly isOpen: boolean
  /** Whether the tool in use belongs to this section. */
  readonly isCurrent: boolean
  /** Not called for the second press of a double click, which would undo the first. */
  readonly onToggle: () => void
  readonly children: ReactNode
}

/** A section of the wide strip. Its tools are icons below its name. */
export function SectionInPlace({ id, name, isOpen, onToggle, children }: StripSectionProps) {
  return (
    <div>
      <Button variant="quiet" className={styles.header} aria-expanded={isOpen} onClick={({ detail }) => detail < 2 && onToggle()}>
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

/** A section of the narrow strip. Its tools are written out in a panel beside the strip. */
export function SectionBeside({ id, name, icon: Icon, isOpen, isCurrent, onToggle, children }: StripSectionProps) {
  return (
    <>
      <IconButton
        label={name}
        icon={<Icon />}
        className={isCurrent ? styles.current : ''}
        aria-expanded={isOpen}
        onClick={({ detail }) => detail < 2 && onToggle()}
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
