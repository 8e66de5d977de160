import type { ComponentProps, MouseEvent, ReactNode } from 'react'
import styles from './button.module.css'
import { tooltip } from './tooltip.tsx'

type NativeButton = Omit<ComponentProps<'button'>, 'title'>

/**
 * A disabled button stays focusable: its tooltip can say why it is disabled, and the focus
 * is not lost when the press itself disables it.
 */
function whenEnabled({ disabled, onClick }: NativeButton) {
  return {
    'aria-disabled': disabled || undefined,
    onClick: disabled ? (event: MouseEvent) => event.preventDefault() : onClick,
  }
}

type ButtonProps = NativeButton & {
  /** "primary" is the one thing that the user most likely wants here. */
  readonly variant?: 'primary' | 'plain' | 'quiet' | 'danger'
  readonly icon?: ReactNode
}

export function Button({ variant = 'plain', icon, className = '', children, disabled, onClick, ...rest }: ButtonProps) {
  return (
    <button type="button" className={`${styles.button} ${styles[variant]} ${className}`} {...rest} {...whenEnabled({ disabled, onClick })}>
      {icon}
      {children}
    </button>
  )
}

type IconButtonProps = Omit<NativeButton, 'aria-label' | 'children'> & {
  /** Its accessible name, and its tooltip unless `hint` says more. */
  readonly label: string
  readonly hint?: string
  /** The key that does the same, shown in the tooltip: "Ctrl+Z". */
  readonly shortcut?: string
  readonly icon: ReactNode
  /** A word under the icon, where there is room for it. */
  readonly caption?: string
  /** For a button that stays in; leave it out for one that only acts. */
  readonly pressed?: boolean
}

export function IconButton({ label, hint, shortcut, icon, caption, pressed, className = '', disabled, onClick, ...rest }: IconButtonProps) {
  return (
    <button
      type="button"
      className={`${styles.button} ${caption ? styles.captioned : ''} ${styles.iconOnly} ${className}`}
      aria-label={label}
      aria-pressed={pressed}
      {...tooltip(hint ?? label, shortcut)}
      {...rest}
      {...whenEnabled({ disabled, onClick })}
    >
      {icon}
      {caption && <span>{caption}</span>}
    </button>
  )
}
