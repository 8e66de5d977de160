import { Select as BaseSelect } from '@base-ui/react/select'
import { Check, ChevronDown } from 'lucide-react'
import popupStyles from './popup.module.css'
import styles from './select.module.css'
import { usePopup } from './use-popup.ts'

type SelectProps<Value extends string> = {
  readonly label: string
  readonly options: readonly { readonly value: Value; readonly text: string }[]
  readonly value: Value
  readonly onChange: (value: Value) => void
  readonly disabled?: boolean
}

/**
 * A choice of one text from a list, with its label above. That is no label element, since a press on it would open the list, and
 * screen readers skip it, since the list has the same label. Where the texts are short and few, use `Segments`.
 */
export function Select<Value extends string>({ label, options, value, onChange, disabled }: SelectProps<Value>) {
  const popup = usePopup()
  return (
    <div className={styles.field}>
      <span aria-hidden>{label}</span>
      <BaseSelect.Root
        items={options.map((option) => ({ value: option.value, label: option.text }))}
        value={value}
        onValueChange={(next) => next !== null && onChange(next)}
        open={popup.isOpen}
        onOpenChange={popup.onOpenChange}
        disabled={disabled}
      >
        <BaseSelect.Trigger ref={popup.setAnchor} aria-label={label} className={styles.trigger}>
          <BaseSelect.Value className={styles.value} />
          <ChevronDown aria-hidden />
        </BaseSelect.Trigger>
        <BaseSelect.Portal container={popup.container}>
          <BaseSelect.Positioner {...popup.place} alignItemWithTrigger={false}>
            <BaseSelect.Popup className={popupStyles.list}>
              {options.map((option) => (
                <BaseSelect.Item key={option.value} value={option.value} className={popupStyles.item}>
                  <BaseSelect.ItemText className={popupStyles.itemText}>{option.text}</BaseSelect.ItemText>
                  <Check aria-hidden visibility={option.value === value ? undefined : 'hidden'} />
                </BaseSelect.Item>
              ))}
            </BaseSelect.Popup>
          </BaseSelect.Positioner>
        </BaseSelect.Portal>
      </BaseSelect.Root>
    </div>
  )
}
