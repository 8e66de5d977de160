import { Popover as BasePopover } from '@base-ui/react/popover'
import type { ReactElement, ReactNode } from 'react'
import styles from './popover.module.css'
import { usePopup, type PopupControl, type PopupPlace } from './use-popup.ts'

type PopoverProps = PopupControl & PopupPlace & {
  readonly label: string
  /** The button that opens the popover. */
  readonly trigger: ReactElement
  readonly id?: string
  /** The distance from the button, in px. */
  readonly gap?: number
  /** Set it to false for a popover that stays until the user is done with it. */
  readonly closesOnEscape?: boolean
  readonly children: ReactNode
}

/** A small panel beside a button, for more than a menu can hold. The page around it can still be used. */
export function Popover({ label, trigger, id, side = 'bottom', beside, gap, width, children, ...control }: PopoverProps) {
  const popup = usePopup(control)
  const onOpenChange: BasePopover.Root.Props['onOpenChange'] = (next, change) => {
    const { reason, event } = change
    // A press on the popover's own control, such as the tool whose colours it offers, is not one beside them.
    const isOnControl = reason === 'outside-press' && beside?.current?.contains(event.target as Node)
    if (reason !== 'escape-key' && !isOnControl) popup.onOpenChange(next, change)
  }
  return (
    <BasePopover.Root open={popup.isOpen} onOpenChange={onOpenChange}>
      <BasePopover.Trigger ref={popup.setAnchor} render={trigger} />
      <BasePopover.Portal container={popup.container}>
        <BasePopover.Positioner {...popup.place} side={side} anchor={beside} sideOffset={gap ?? popup.place.sideOffset}>
          <BasePopover.Popup
            id={id}
            aria-label={label}
            style={{ width }}
            // Whoever opens the popover with the mouse goes on with the mouse.
            initialFocus={(openedBy) => openedBy === 'keyboard'}
            finalFocus={popup.finalFocus}
            className={styles.popover}
          >
            {children}
          </BasePopover.Popup>
        </BasePopover.Positioner>
      </BasePopover.Portal>
    </BasePopover.Root>
  )
}
