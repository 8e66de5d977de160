/**
 * One tooltip for the whole page. It appears for every element that has the properties which `tooltip` answers, below the
 * element. Where buttons or rows stand below each other, it would cover the next one: a column that has the attribute
 * `data-tips-beside` gets its tooltips at its side.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import styles from './tooltip.module.css'

const DELAY_MS = 450
/** Within this time after one tooltip, that of a neighbour appears at once. */
const STILL_READING_MS = 400

export function tooltip(text: string, shortcut?: string) {
  return { 'data-tooltip': text, 'data-shortcut': shortcut }
}

type Owner = HTMLElement | SVGElement

/** The innermost element under the pointer whose tooltip says more than the element shows. */
function tipOwner(target: EventTarget | null): Owner | null {
  let owner = target instanceof Element ? target.closest<Owner>('[data-tooltip]') : null
  while (owner && isReadable(owner)) owner = owner.parentElement?.closest<Owner>('[data-tooltip]') ?? null
  return owner
}

/** Whether the element itself shows all that its tooltip says. */
function isReadable(owner: Owner): boolean {
  return owner instanceof HTMLElement && owner.scrollWidth <= owner.clientWidth && owner.innerText === owner.dataset.tooltip && !owner.dataset.shortcut
}

export function TooltipLayer() {
  const [owner, setOwner] = useState<Owner | null>(null)
  const box = useRef<HTMLDivElement>(null)

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let candidate: Owner | null = null
    let hiddenAt = -Infinity

    const aimAt = (next: Owner | null, delay: number) => {
      if (next === candidate) return
      clearTimeout(timer)
      setOwner((shown) => {
        if (shown) hiddenAt = performance.now()
        return null
      })
      candidate = next
      if (next) timer = setTimeout(() => next.isConnected && setOwner(next), performance.now() - hiddenAt < STILL_READING_MS ? 0 : delay)
    }
    const onOver = (event: PointerEvent) => aimAt(event.buttons ? null : tipOwner(event.target), DELAY_MS)
    const onFocus = (event: FocusEvent) => {
      const next = tipOwner(event.target)
      if (next?.matches(':focus-visible')) aimAt(next, 0)
    }
    const hide = () => {
      clearTimeout(timer)
      setOwner(null)
    }
    const leave = () => aimAt(null, 0)
    // In a menu the focus follows the pointer, and so leaves one item when the other is already aimed at.
    const onBlur = ({ target }: FocusEvent) => candidate?.contains(target as Node) && leave()

    const stop = new AbortController()
    const options = { capture: true, passive: true, signal: stop.signal }
    document.addEventListener('pointerover', onOver, options)
    document.documentElement.addEventListener('pointerleave', leave, { signal: stop.signal })
    document.addEventListener('focusin', onFocus, options)
    document.addEventListener('focusout', onBlur, options)
    for (const type of ['pointerdown', 'keydown', 'wheel'] as const) window.addEventListener(type, hide, options)
    return () => {
      stop.abort()
      clearTimeout(timer)
    }
  }, [])

  useLayoutEffect(() => {
    const element = box.current
    if (!element || !owner) return
    const column = owner.closest<HTMLElement>('[data-tips-beside]')
    if (column) column.style.setProperty('anchor-name', '--tip-column')
    element.toggleAttribute('data-beside', column !== null)
    // The browser accepts no icon here, but the element around it.
    element.showPopover({ source: owner.closest<HTMLElement>(':not(svg, svg *)')! })
    return () => {
      element.hidePopover()
      column?.style.removeProperty('anchor-name')
    }
  }, [owner])

  const shortcut = owner?.dataset.shortcut
  return (
    <div ref={box} popover="manual" role="tooltip" className={styles.tooltip}>
      {owner?.dataset.tooltip}
      {shortcut && <kbd>{shortcut}</kbd>}
    </div>
  )
}
