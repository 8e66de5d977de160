import { Popover as BasePopover } from '@base-ui/react/popover'
import type { ReactElement, ReactNode } from 'react'
import styles from './popover.module.css'
import { usePopup, type PopupControl } from './use-popup.ts'

type PopoverProps = PopupControl & {
  readonly label: string
  /** The button that opens it. */
  readonly trigger: ReactElement
  readonly side?: 'bottom' | 'right'
  readonly children: ReactNode
}

/** A small panel beside a button, for more than a menu can hold. The page around it stays in use. */
export function Popover({ label, trigger, side = 'bottom', children, ...control }: PopoverProps) {
  const popup = usePopup(control)
  return (
    <BasePopover.Root open={popup.isOpen} onOpenChange={popup.setOpen}>
      <BasePopover.Trigger ref={popup.setAnchor} render={trigger} />
      <BasePopover.Portal container={popup.container}>
        <BasePopover.Positioner {...popup.place} side={side}>
          <BasePopover.Popup aria-label={label} className={styles.popover}>
            {children}
          </BasePopover.Popup>
        </BasePopover.Positioner>
      </BasePopover.Portal>
    </BasePopover.Root>
  )
}
