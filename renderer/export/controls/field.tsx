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

export function SelectField<Value extends string>({ label, choices, textOf, value, onChange }: SelectFieldProps<Value>) {
  const options = (Object.keys(choices) as Value[]).map((choice) => ({ value: choice, text: textOf(choice) }))
  return (
    <div className={styles.capitals}>
      <Select label={label} options={options} value={value} onChange={onChange} />
    </div>
  )
}

/** What stands above a slider. It looks like the labels of the lists. */
export function Caption({ label, hint }: { readonly label: string; readonly hint?: string }) {
  return (
    <span className={styles.caption}>
      <span className={styles.capitals}>{label}</span>
      {hint && <span>{hint}</span>}
    </span>
  )
}
