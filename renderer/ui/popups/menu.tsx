import { Menu as BaseMenu } from '@base-ui/react/menu'
import type { ReactElement, ReactNode } from 'react'
import { tooltip } from '../controls/tooltip.tsx'
import styles from './menu.module.css'
import popupStyles from './popup.module.css'
import { usePopup, type PopupControl, type PopupPlace } from './use-popup.ts'

type MenuProps = PopupControl & PopupPlace & {
  readonly label: string
  /** The button that opens the menu. */
  readonly trigger: ReactElement
  readonly id?: string
  readonly disabled?: boolean
  readonly children: ReactNode
}

export function Menu({ label, trigger, id, disabled = false, side = 'bottom', beside, width, children, ...control }: MenuProps) {
  const popup = usePopup(control)
  return (
    <BaseMenu.Root modal={false} open={popup.isOpen && !disabled} onOpenChange={popup.onOpenChange}>
      <BaseMenu.Trigger ref={popup.setAnchor} render={trigger} disabled={disabled} />
      <BaseMenu.Portal container={popup.container}>
        <BaseMenu.Positioner {...popup.place} side={side} anchor={beside}>
          <BaseMenu.Popup id={id} aria-label={label} finalFocus={popup.finalFocus} className={popupStyles.list} style={{ width }}>
            {children}
          </BaseMenu.Popup>
        </BaseMenu.Positioner>
      </BaseMenu.Portal>
    </BaseMenu.Root>
  )
}

type MenuItemProps = {
  readonly onSelect: () => void
  readonly icon?: ReactNode
  readonly shortcut?: string
  /** For a choice among several items: whether this is the current one. */
  readonly checked?: boolean
  /** For an item that destroys what the user has made. */
  readonly isDangerous?: boolean
  readonly disabled?: boolean
  readonly hint?: string
  readonly children: ReactNode
}

export function MenuItem({ onSelect, icon, shortcut, checked, isDangerous = false, disabled, hint, children }: MenuItemProps) {
  return (
    <BaseMenu.Item
      className={`${popupStyles.item} ${isDangerous ? popupStyles.dangerous : ''}`}
      disabled={disabled}
      onClick={onSelect}
      {...(checked === undefined ? {} : { role: 'menuitemradio', 'aria-checked': checked })}
      {...(hint ? tooltip(hint) : {})}
    >
      {icon}
      <span className={popupStyles.itemText}>{children}</span>
      {shortcut && <span className={styles.shortcut}>{shortcut}</span>}
    </BaseMenu.Item>
  )
}

type MenuSwitchProps = { readonly checked: boolean; readonly onChange: (checked: boolean) => void; readonly children: ReactNode }

/** An item that switches something on and off while the menu stays open. */
export function MenuSwitch({ checked, onChange, children }: MenuSwitchProps) {
  return (
    <BaseMenu.CheckboxItem className={popupStyles.item} checked={checked} onCheckedChange={onChange}>
      <span aria-hidden className={styles.box}>{checked && '✓'}</span>
      <span className={popupStyles.itemText}>{children}</span>
    </BaseMenu.CheckboxItem>
  )
}

export function MenuSeparator() {
  return <BaseMenu.Separator className={styles.separator} />
}
