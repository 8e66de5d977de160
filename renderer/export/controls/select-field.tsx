import { Select } from '../../ui/index.ts'
import styles from './export-dialog.module.css'

type SelectFieldProps<Value extends string> = {
  readonly label: string
  /** A record whose keys are the values to choose from. */
  readonly choices: Readonly<Partial<Record<Value, unknown>>>
  readonly textOf: (choice: Value) => string
  readonly value: Value
  readonly onChange: (value: Value) => void
}

/**
 * A list to choose from, with its label above. The text above is no label element, since a press on it would open the list.
 * Screen readers skip it, since the list itself has the same label.
 */
export function SelectField<Value extends string>({ label, choices, textOf, value, onChange }: SelectFieldProps<Value>) {
  const options = (Object.keys(choices) as Value[]).map((choice) => ({ value: choice, text: textOf(choice) }))
  return (
    <div className={styles.field}>
      <span aria-hidden>{label}</span>
      <Select label={label} options={options} value={value} onChange={onChange} />
    </div>
  )
}
