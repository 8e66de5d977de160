import {
  createContext, use, useEffectEvent, useLayoutEffect, useRef, type KeyboardEvent, type ReactNode, type RefObject,
} from 'react'
import { pushEscape } from '../keys/escape-stack.ts'
import styles from './menu.module.css'
import { tooltip } from '../controls/tooltip.tsx'

const CloseMenu = createContext(() => {})

const itemsOf = (menu: HTMLElement) => [...menu.querySelectorAll<HTMLElement>('[role^="menuitem"]')]

/** Where a key press moves the focus in a menu; undefined for keys that are not the menu's. */
export function nextItem(key: string, labels: readonly string[], current: number): number | undefined {
  const last = labels.length - 1
  if (key === 'ArrowDown') return current >= last ? 0 : current + 1
  if (key === 'ArrowUp') return current <= 0 ? last : current - 1
  if (key === 'Home') return 0
  if (key === 'End') return last
  if (key.length !== 1 || key === ' ') return undefined
  const starts = (index: number) => labels[index]?.toLocaleLowerCase().startsWith(key.toLocaleLowerCase())
  for (let step = 1; step <= labels.length; step++) {
    const index = (current + step) % labels.length
    if (starts(index)) return index
  }
  return undefined
}

/** Above everything, beside the control that opened it, until a press elsewhere closes it. */
function usePopup(anchor: RefObject<HTMLElement | null>, onClose: () => void): RefObject<HTMLDivElement | null> {
  const popup = useRef<HTMLDivElement>(null)
  const close = useEffectEvent(onClose)

  useLayoutEffect(() => {
    const element = popup.current
    const opener = anchor.current
    if (!element) return
    element.showPopover(opener ? { source: opener } : {})
    const closeOnPressElsewhere = (event: PointerEvent) => {
      const pressed = event.target as Node
      if (!element.contains(pressed) && !opener?.contains(pressed)) close()
    }
    document.addEventListener('pointerdown', closeOnPressElsewhere, true)
    const removeEscape = pushEscape(() => close())
    return () => {
      document.removeEventListener('pointerdown', closeOnPressElsewhere, true)
      removeEscape()
      const hadFocus = element.contains(document.activeElement)
      element.hidePopover()
      if (hadFocus) opener?.focus()
    }
  }, [anchor])

  return popup
}

type MenuProps = {
  /** The control that opened it. Pressing that one does not count as a press elsewhere. */
  readonly anchor: RefObject<HTMLElement | null>
  readonly onClose: () => void
  readonly label: string
  readonly side?: 'below' | 'right'
  readonly children: ReactNode
}

/** Mount it to open it. Choosing an item closes it before the item acts. */
export function Menu({ anchor, onClose, label, side = 'below', children }: MenuProps) {
  const popup = usePopup(anchor, onClose)
  useLayoutEffect(() => {
    if (popup.current) itemsOf(popup.current)[0]?.focus()
  }, [popup])

  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    if (event.key === 'Tab') return onClose()
    if (event.ctrlKey || event.metaKey || event.altKey) return
    const items = itemsOf(event.currentTarget)
    const next = nextItem(event.key, items.map((item) => item.textContent ?? ''), items.indexOf(document.activeElement as HTMLElement))
    if (next === undefined) return
    event.preventDefault()
    event.stopPropagation()
    items[next]?.focus()
  }

  return (
    <div ref={popup} popover="manual" role="menu" aria-label={label} className={`${styles.menu} ${styles[side]}`} onKeyDown={onKeyDown}>
      <CloseMenu value={onClose}>{children}</CloseMenu>
    </div>
  )
}

type MenuItemProps = {
  readonly onSelect: () => void
  readonly icon?: ReactNode
  readonly shortcut?: string
  /** For a choice among several: whether it is the current one. */
  readonly checked?: boolean
  readonly disabled?: boolean
  readonly hint?: string
  readonly children: ReactNode
}

export function MenuItem({ onSelect, icon, shortcut, checked, disabled, hint, children }: MenuItemProps) {
  const closeMenu = use(CloseMenu)
  return (
    <button
      type="button"
      role={checked === undefined ? 'menuitem' : 'menuitemradio'}
      aria-checked={checked}
      aria-disabled={disabled || undefined}
      tabIndex={-1}
      className={styles.item}
      {...(hint ? tooltip(hint) : {})}
      onPointerMove={(event) => event.currentTarget.focus()}
      onClick={() => {
        if (disabled) return
        closeMenu()
        onSelect()
      }}
    >
      {icon}
      <span className={styles.itemText}>{children}</span>
      {shortcut && <span className={styles.shortcut}>{shortcut}</span>}
    </button>
  )
}

export function MenuSeparator() {
  return <hr className={styles.separator} />
}
