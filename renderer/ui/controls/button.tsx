import type { ComponentProps, MouseEvent, ReactNode } from 'react'
import styles from './button.module.css'
import { tooltip } from './tooltip.tsx'

type NativeButton = Omit<ComponentProps<'button'>, 'title'>

/**
 * Keeps a disabled button focusable. Its tooltip can then say why it is disabled, and the focus is not lost when the
 * press itself disables the button.
 */
function whenEnabled({ disabled, onClick }: NativeButton) {
  return {
    'aria-disabled': disabled || undefined,
    onClick: disabled ? (event: MouseEvent) => event.preventDefault() : onClick,
  }
}

type ButtonProps = NativeButton & {
  /** "primary" is for the action that the user most likely wants here. */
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
  /** The accessible name of the button. It is also the tooltip, unless `hint` says more. */
  readonly label: string
  readonly hint?: string
  /** The key that does the same, as the tooltip shows it: "Ctrl+Z". */
  readonly shortcut?: string
  readonly icon: ReactNode
  /** A word under the icon, for buttons that have room for it. */
  readonly caption?: string
  /** Whether a button that stays pressed is pressed. Leave it out for a button that only acts. */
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
