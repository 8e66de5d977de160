import { Radio } from '@base-ui/react/radio'
import { RadioGroup } from '@base-ui/react/radio-group'
import type { ReactNode } from 'react'
import styles from './segments.module.css'
import { tooltip } from './tooltip.tsx'

type SegmentsProps<Id extends string> = {
  readonly label: string
  /** `name` is the accessible name. The visible `content` may be a drawing. An empty `hint` leaves out the tooltip. */
  readonly options: readonly { readonly id: Id; readonly name: string; readonly hint?: string; readonly content?: ReactNode }[]
  readonly value: Id | undefined
  readonly onChange: (id: Id) => void
  readonly disabled?: boolean
}

/** A row of choices of which one is taken. */
export function Segments<Id extends string>({ label, options, value, onChange, disabled }: SegmentsProps<Id>) {
  return (
    <RadioGroup aria-label={label} className={styles.segments} disabled={disabled} value={value ?? null} onValueChange={(next) => onChange(next as Id)}>
      {options.map(({ id, name, hint = name, content = name }) => (
        <Radio.Root key={id} value={id} aria-label={name} className={styles.segment} nativeButton render={<button />} {...(hint && tooltip(hint))}>
          {content}
        </Radio.Root>
      ))}
    </RadioGroup>
  )
}
