/**
 * One tooltip for the whole page. It appears for every element that has the properties which `tooltip` answers, where it
 * covers no other control of the same bar.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { Point } from '#shared/geometry/view-place.ts'
import { tooltipPlace } from './tooltip-place.ts'
import styles from './tooltip.module.css'

const DELAY_MS = 450
/** Within this time after one tooltip, that of a neighbour appears at once. */
const STILL_READING_MS = 400

export function tooltip(text: string, shortcut?: string) {
  return { 'data-tooltip': text, 'data-shortcut': shortcut }
}

/** Within an element that has these properties, tooltips appear also where a control shows the same text itself. */
export const withEveryTooltip = { 'data-every-tooltip': '' } as const

type Owner = HTMLElement | SVGElement
type Tip = { readonly owner: Owner; readonly text: string | undefined; readonly shortcut: string | undefined }

const tipOf = (owner: Owner | null): Tip | null => owner && { owner, text: owner.dataset.tooltip, shortcut: owner.dataset.shortcut }

/** The innermost element under the pointer that has a tooltip worth showing. */
function tipOwner(target: EventTarget | null): Owner | null {
  let owner = target instanceof Element ? target.closest<Owner>('[data-tooltip]') : null
  while (owner && isReadable(owner)) owner = owner.parentElement?.closest<Owner>('[data-tooltip]') ?? null
  return owner
}

/** Whether the tooltip can be left out because the element itself shows all that it says. */
function isReadable(owner: Owner): boolean {
  if (!(owner instanceof HTMLElement) || owner.dataset.shortcut || owner.closest('[data-every-tooltip]')) return false
  const isCut = owner.scrollWidth > owner.clientWidth || owner.scrollHeight > owner.clientHeight
  return !isCut && owner.innerText === owner.dataset.tooltip
}

/** What one can press or drag, and what has a tooltip of its own. */
const CONTROLS = 'button, input, select, textarea, a[href], [role=slider], [role^=menuitem], [role=option], [data-tooltip]'
const BARS = 'nav, aside, footer, [role=toolbar], [role=group], [role=radiogroup], [role=dialog], [role=menu], [role=listbox]'

/** The bar or panel that the owner stands in. A bar may be a part of another one, or of a panel. */
function barOf(owner: Element): Element | null {
  const bar = owner.closest(BARS)
  return (bar?.parentElement && barOf(bar.parentElement)) ?? bar
}

function placeFor(tip: HTMLElement, owner: Owner): Point {
  const bar = barOf(owner)
  const controls = [...document.querySelectorAll(CONTROLS)].filter((element) => !owner.contains(element))
  const others = controls.filter((element) => !bar?.contains(element) && element.checkVisibility({ checkOpacity: true, checkVisibilityCSS: true }))
  const boxOf = (element: Element) => element.getBoundingClientRect()
  return tooltipPlace({
    tip: boxOf(tip),
    control: boxOf(owner),
    neighbours: controls.filter((element) => bar?.contains(element)).map(boxOf),
    others: others.map(boxOf),
    page: { width: innerWidth, height: innerHeight },
  })
}

export function TooltipLayer() {
  const [tip, setTip] = useState<Tip | null>(null)
  const owner = tip?.owner
  const box = useRef<HTMLDivElement>(null)

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let candidate: Owner | null = null
    let isShown = false
    let hiddenAt = -Infinity

    const show = (next: Owner | null) => {
      isShown = next !== null
      setTip(tipOf(next))
    }
    const aimAt = (next: Owner | null, delay: number) => {
      if (next === candidate) return
      clearTimeout(timer)
      if (isShown) hiddenAt = performance.now()
      show(null)
      candidate = next
      if (next) timer = setTimeout(() => next.isConnected && show(next), performance.now() - hiddenAt < STILL_READING_MS ? 0 : delay)
    }
    const onOver = (event: PointerEvent) => aimAt(event.buttons ? null : tipOwner(event.target), DELAY_MS)
    const onFocus = (event: FocusEvent) => {
      const next = tipOwner(event.target)
      if (next?.matches(':focus-visible')) aimAt(next, 0)
    }
    const hide = () => {
      clearTimeout(timer)
      show(null)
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
    element.showPopover()
    // What it says may change while it is read, such as how many files are left.
    const changes = new MutationObserver(() => setTip(tipOf(owner)))
    changes.observe(owner, { attributeFilter: ['data-tooltip', 'data-shortcut'] })
    return () => {
      changes.disconnect()
      element.hidePopover()
    }
  }, [owner])

  useLayoutEffect(() => {
    const element = box.current
    if (!element || !tip) return
    const [left, top] = placeFor(element, tip.owner)
    element.style.translate = `${left}px ${top}px`
  }, [tip])

  return (
    <div ref={box} popover="manual" role="tooltip" className={styles.tooltip}>
      {tip?.text}
      {tip?.shortcut && <kbd>{` (${tip.shortcut})`}</kbd>}
    </div>
  )
}
