import { Select } from '../../ui/index.ts'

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
  return <Select label={label} options={options} value={value} onChange={onChange} />
}
