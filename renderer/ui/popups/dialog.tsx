import { X } from 'lucide-react'
import { useEffectEvent, useId, useLayoutEffect, useRef, type KeyboardEvent, type ReactNode } from 'react'
import { IconButton } from '../controls/button.tsx'
import styles from './dialog.module.css'
import { OwnDialog } from '../keys/dialogs.ts'
import { pushEscape } from '../keys/escape-stack.ts'

type DialogProps = {
  readonly title: ReactNode
  /** Called for Escape, the close button and a press on the backdrop. */
  readonly onClose: () => void
  /** Name of the close button at the top right; without it there is none. */
  readonly closeLabel?: string
  readonly width?: 'small' | 'medium' | 'large'
  /** Off where a stray press would lose something: typed text, a running export. */
  readonly closesOnBackdrop?: boolean
  /** Buttons at the bottom right, the main one last. */
  readonly actions?: ReactNode
  /** For a message that screen readers read out at once: the names of its title and its text. */
  readonly alert?: { readonly titleId: string; readonly textId: string }
  /** The id of the text that says what it is about. */
  readonly describedBy?: string
  readonly className?: string
  readonly children?: ReactNode
}

const FOCUSABLE = 'a[href], button, input, select, textarea, [tabindex="0"]'

/** Keeps Tab inside the dialog; the browser alone lets it escape into its own window frame. */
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

/** What says that it is first, else the first field, else the first action, which of two is the harmless one. */
function firstStop(dialog: HTMLDialogElement): HTMLElement | null {
  const chosen = dialog.querySelector<HTMLElement>('[data-first-stop]')
  return chosen ?? dialog.querySelector<HTMLElement>(':is(input, select, textarea):not(:disabled)') ?? dialog.querySelector<HTMLElement>('footer button')
}

/** Mount it to open it; the focus returns to where it was when it unmounts. */
export function Dialog({
  title, onClose, closeLabel, width = 'small', closesOnBackdrop = true, actions, alert, describedBy, className = '', children,
}: DialogProps) {
  const dialog = useRef<HTMLDialogElement>(null)
  const ownTitleId = useId()
  const titleId = alert?.titleId ?? ownTitleId
  const close = useEffectEvent(onClose)

  useLayoutEffect(() => {
    const element = dialog.current
    if (!element) return
    element.showModal()
    firstStop(element)?.focus()
    const removeEscape = pushEscape(() => close())
    return () => {
      removeEscape()
      element.close()
    }
  }, [])

  return (
    <dialog
      ref={dialog}
      role={alert && 'alertdialog'}
      aria-labelledby={titleId}
      aria-describedby={alert?.textId ?? describedBy}
      className={`${styles.dialog} ${styles[width]} ${className}`}
      onKeyDown={wrapFocus}
      onCancel={(event) => {
        event.preventDefault()
        onClose()
      }}
      onPointerDown={(event) => {
        if (closesOnBackdrop && event.target === event.currentTarget) onClose()
      }}
    >
      <div className={styles.box}>
        <header className={styles.header}>
          <h2 id={titleId}>{title}</h2>
          {closeLabel && <IconButton label={closeLabel} icon={<X />} onClick={onClose} />}
        </header>
        <div className={styles.body}>
          <OwnDialog value={dialog}>{children}</OwnDialog>
        </div>
        {actions && <footer className={styles.actions}>{actions}</footer>}
      </div>
    </dialog>
  )
}
