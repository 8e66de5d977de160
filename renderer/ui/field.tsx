import { useId, type ComponentProps, type ReactNode } from 'react'
import styles from './field.module.css'

/** A control with its name above it and, when what was entered cannot be used, the reason below. */
export function Field({ label, error, children }: { readonly label: string; readonly error?: string; readonly children: ReactNode }) {
  return (
    <label className={styles.field}>
      <span className={styles.label}>{label}</span>
      {children}
      {error && (
        <span role="alert" className={styles.error}>
          {error}
        </span>
      )}
    </label>
  )
}

export type CheckboxProps = Omit<ComponentProps<'input'>, 'type' | 'onChange' | 'children'> & {
  readonly label: ReactNode
  readonly hint?: string
  readonly onChange: (checked: boolean) => void
}

export function Checkbox({ label, hint, onChange, ...rest }: CheckboxProps) {
  const hintId = useId()
  return (
    <label className={styles.checkbox}>
      <input type="checkbox" aria-describedby={hint ? hintId : undefined} {...rest} onChange={(event) => onChange(event.target.checked)} />
      <span>
        {label}
        {hint && (
          <span id={hintId} className={styles.hint}>
            {hint}
          </span>
        )}
      </span>
    </label>
  )
}
