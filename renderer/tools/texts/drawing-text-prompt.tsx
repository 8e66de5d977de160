import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type FocusEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, pushEscape } from '../../ui/index.ts'
import styles from './drawing-text-prompt.module.css'
import { followTextRequests, pendingTextRequest, type TextRequest } from './text-request.ts'

const MAX_LENGTH = 120

type DrawingTextPromptProps = {
  readonly viewportId: string
  /** When another cell is chosen, the prompt closes and takes what has been typed so far. */
  readonly isActive: boolean
}

/** Asks, over the cell's image, for the words of an arrow or a label that was drawn in this cell. */
export function DrawingTextPrompt({ viewportId, isActive }: DrawingTextPromptProps) {
  const [request, setRequest] = useState<TextRequest>()
  useEffect(
    () =>
      followTextRequests(() => {
        const pending = pendingTextRequest()
        setRequest(pending?.viewportId === viewportId ? pending : undefined)
      }),
    [viewportId],
  )
  return request && isActive && <Prompt request={request} />
}

/**
 * Keeps the focus in the field after a press on nothing, or on the cell around it. The next letters would otherwise choose tools, and
 * Enter would do nothing. Another control may take it, and so may another program.
 */
function keepFocus({ currentTarget: field, relatedTarget: next }: FocusEvent<HTMLInputElement>): void {
  const isOnCell = (element: Element) => element.contains(field) || element.matches('[data-takes-keys]')
  if (next ? isOnCell(next) : document.hasFocus()) field.focus()
}

function Prompt({ request }: { readonly request: TextRequest }) {
  const { t } = useTranslation('viewer')
  const field = useRef<HTMLInputElement>(null)
  const isArrow = request.kind === 'arrow'
  const title = t(isArrow ? 'viewport.arrowTitle' : 'viewport.labelTitle')
  const { answer } = request

  const cancel = useEffectEvent(() => answer(undefined))
  const leave = useEffectEvent(() => request.leave())
  useLayoutEffect(() => {
    const input = field.current
    // The mouse press that ended the drawing is still being handled and moves the focus to the image. The field takes it right after that, and
    // not with the next frame: letters that were typed before a slow one would choose tools.
    const timer = setTimeout(() => input?.select())
    const removeEscape = pushEscape(cancel)
    return () => {
      clearTimeout(timer)
      removeEscape()
      // In development React runs each effect twice, while the field stays in the page. Only a field that has gone was left.
      queueMicrotask(() => input?.isConnected || leave())
    }
  }, [])

  return (
    <div data-prompt className={`dark ${styles.backdrop}`}>
      <form
        role="dialog"
        aria-label={t('viewport.annotationDialog')}
        className={styles.box}
        onSubmit={(event) => {
          event.preventDefault()
          answer(field.current?.value)
        }}
      >
        <h2>{title}</h2>
        <input
          ref={field}
          dir="auto"
          aria-label={title}
          defaultValue={request.text}
          onChange={({ target }) => request.type(target.value)}
          onBlur={keepFocus}
          maxLength={MAX_LENGTH}
          spellCheck={false}
          placeholder={t(isArrow ? 'viewport.arrowPlaceholder' : 'viewport.labelPlaceholder')}
        />
        <div className={styles.actions}>
          <Button onClick={() => answer(undefined)}>{t('viewport.cancel')}</Button>
          {isArrow && <Button onClick={() => answer('')}>{t('viewport.noText')}</Button>}
          <Button variant="primary" type="submit">{t(isArrow ? 'viewport.done' : 'viewport.add')}</Button>
        </div>
      </form>
    </div>
  )
}
