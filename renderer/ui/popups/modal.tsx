import { useEffectEvent, useLayoutEffect, useRef, type ComponentProps, type FocusEvent, type KeyboardEvent } from 'react'
import { OwnDialog } from '../keys/top-dialog.ts'
import { pushEscape } from '../keys/escape-stack.ts'
import { isTypingTarget } from '../keys/typing-target.ts'
import { keepPresses } from './double-press.ts'

type ModalProps = Omit<ComponentProps<'dialog'>, 'ref' | 'open' | 'onClose'> & {
  /** Called for Escape and for a press on the backdrop. */
  readonly onClose: () => void
  readonly closesOnBackdrop?: boolean
  readonly closesOnEscape?: boolean
}

const FOCUSABLE = 'a[href], button, input, select, textarea, [tabindex="0"]'

/** Keeps the Tab key inside the dialog. The browser alone would let it leave for its own window frame. */
function wrapFocus(event: KeyboardEvent<HTMLDialogElement>): void {
  if (event.key !== 'Tab') return
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => element.tabIndex >= 0 && !element.matches(':disabled') && element.checkVisibility(),
  )
  const edge = event.shiftKey ? stops[0] : stops.at(-1)
  const inside = document.activeElement !== edge && document.activeElement !== event.currentTarget
  if (inside && stops.length > 0) return
  event.preventDefault()
  ;(event.shiftKey ? stops.at(-1) : stops[0])?.focus()
}

/**
 * The element that has the focus at first: the one that is marked for it, or else the first field, or else the first
 * action, which of two actions is the harmless one.
 */
function firstStop(dialog: HTMLDialogElement): HTMLElement | null {
  const chosen = dialog.querySelector<HTMLElement>('[data-first-stop]')
  return chosen ?? dialog.querySelector<HTMLElement>(':is(input, select, textarea):not(:disabled)') ?? dialog.querySelector<HTMLElement>('footer button')
}

/**
 * A press beside the controls of a dialog gives the focus to the dialog itself. It then goes back to the control that had it, so
 * that the keys do what they did before.
 */
function useFocusedControl() {
  const last = useRef<HTMLElement>(null)
  return {
    // The browser would otherwise give the focus to the page beneath, which hears no keys.
    tabIndex: -1,
    onFocus({ target, currentTarget }: FocusEvent<HTMLDialogElement>) {
      if (target !== currentTarget) last.current = target
    },
    onClick({ currentTarget }: { readonly currentTarget: HTMLDialogElement }) {
      // Whoever has marked a text wants to copy it, and a text field would end that when it gets the focus.
      const endsMarking = isTypingTarget(last.current) && getSelection()?.isCollapsed === false
      if (document.activeElement === currentTarget && !endsMarking) last.current?.focus({ preventScroll: true })
    },
  }
}

/**
 * A box on top of the page, which does not respond meanwhile. The box is open as long as it is mounted. Then the focus
 * returns to where it was before. Its owner decides about its appearance; most are a `Dialog`.
 */
export function Modal({ onClose, closesOnBackdrop = true, closesOnEscape = true, children, ...rest }: ModalProps) {
  const dialog = useRef<HTMLDialogElement>(null)
  const leave = () => closesOnEscape && onClose()
  const escape = useEffectEvent(leave)
  const focusedControl = useFocusedControl()
  const isPressed = useRef(false)

  useLayoutEffect(() => {
    const element = dialog.current
    if (!element) return
    element.showModal()
    firstStop(element)?.focus()
    const removeEscape = pushEscape(() => escape())
    const letPressesGo = keepPresses()
    return () => {
      removeEscape()
      element.close()
      letPressesGo()
    }
  }, [])

  return (
    <dialog
      {...rest}
      {...focusedControl}
      ref={dialog}
      onKeyDown={wrapFocus}
      onCancel={(event) => {
        event.preventDefault()
        leave()
      }}
      onMouseDown={(event) => {
        // The second press of a double click on the button that has opened the box is not meant for it: it marks no word and closes nothing.
        isPressed.current ||= event.detail === 1
        if (!isPressed.current) event.preventDefault()
        else if (closesOnBackdrop && event.button === 0 && event.detail === 1 && event.target === event.currentTarget) onClose()
      }}
    >
      <OwnDialog value={dialog}>{children}</OwnDialog>
    </dialog>
  )
}
