/*
 * Renders a checkbox with an icon, a label and an optional hint. It holds no state of its own: the
 * tick follows the checked prop, so a click shows only once the caller passes the new value.
 */
import type { LucideIcon } from 'lucide-react'
import { useId } from 'react'
import styles from './details-panel.module.css'

type ChoiceProps = {
  readonly icon: LucideIcon
  readonly label: string
  readonly hint?: string
  readonly checked: boolean
  readonly disabled: boolean
  readonly onChange: (isOn: boolean) => void
}

export function Choice({ icon: Icon, label, hint, checked, disabled, onChange }: ChoiceProps) {
  // Hooks must run on every render, so the id is made even when no hint uses it.
  const hintId = useId()
  return (
    <div className={styles.choice}>
      <label>
        <input
          type="checkbox"
          checked={checked}
          disabled={disabled}
          aria-describedby={hint && hintId}
          onChange={(event) => onChange(event.target.checked)}
        />
        <Icon aria-hidden />
        {label}
      </label>
      {hint && <p id={hintId} className={styles.hint}>{hint}</p>}
    </div>
  )
}
