import type { ComponentProps, ReactNode } from 'react'
import { Button, tooltip } from '../../ui/index.ts'
import styles from './left-rail.module.css'

type RailButtonProps = Omit<ComponentProps<typeof Button>, 'variant' | 'children'> & {
  readonly icon: ReactNode
  /** The accessible name. It is also shown beside the icon while the rail is unfolded. */
  readonly label: string
  readonly hint?: string
}

export function RailButton({ label, hint = label, ...rest }: RailButtonProps) {
  return (
    <Button variant="quiet" aria-label={label} className={styles.button} {...tooltip(hint)} {...rest}>
      <span className={styles.label}>{label}</span>
    </Button>
  )
}
