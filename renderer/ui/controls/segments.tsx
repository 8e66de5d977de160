import { Toggle } from '@base-ui/react/toggle'
import { ToggleGroup } from '@base-ui/react/toggle-group'
import type { ReactNode } from 'react'
import styles from './segments.module.css'
import { tooltip } from './tooltip.tsx'

type SegmentsProps<Id extends string> = {
  readonly label: string
  /** `name` is the accessible name. The visible `content` may be a drawing. */
  readonly options: readonly { readonly id: Id; readonly name: string; readonly hint?: string; readonly content?: ReactNode }[]
  readonly value: Id | undefined
  readonly onChange: (id: Id) => void
  readonly disabled?: boolean
}

/** A row of buttons of which one is pressed. */
export function Segments<Id extends string>({ label, options, value, onChange, disabled }: SegmentsProps<Id>) {
  return (
    <ToggleGroup
      aria-label={label}
      className={styles.segments}
      disabled={disabled}
      value={value === undefined ? [] : [value]}
      // The toolkit of controls reports no value when the pressed button is pressed again, which must change nothing.
      onValueChange={([next]) => next !== undefined && onChange(next as Id)}
    >
      {options.map(({ id, name, hint = name, content = name }) => (
        <Toggle key={id} value={id} aria-label={name} className={styles.segment} {...tooltip(hint)}>
          {content}
        </Toggle>
      ))}
    </ToggleGroup>
  )
}
