import { createStore, type StoreApi } from 'zustand/vanilla'
import { scanSession } from '../../session/index.ts'
import { findRow, layOut, topAfterChange, topHolding, topShowingKeyImages, type ListLayout, type ListView } from './list-layout.ts'

type ListScroller = {
  /** The part of the list that is on screen. */
  readonly view: StoreApi<ListView>
  /** Controls the scrolling of the element until the answered function is called. */
  mount(element: HTMLElement): () => void
  /**
   * Must be called when the list has changed, or the series that it is to show. That series stays in view until the
   * user scrolls elsewhere. The row under the pointer stays there, since the user may be about to press it.
   */
  take(layout: ListLayout, shownKey: string | null): void
  /** Call when the user has folded or unfolded the key images of a study, which may lie below the view. */
  showKeyImages(studyKey: string): void
}

export function createListScroller(): ListScroller {
  const view = createStore<ListView>(() => ({ top: 0, height: 0 }))
  let list: HTMLElement | undefined
  let layout = layOut({ patients: [] })
  let shownKey: string | null = null
  let isFollowing = true
  /** Where the pointer is in the window while it is over the list, and where the list begins there. */
  let pointerY: number | undefined
  let listY = 0
  /** Whether the list would begin with its first row if none were held under the pointer. */
  let isAtTop = true

  const measure = (): ListView => ({ top: list?.scrollTop ?? 0, height: list?.clientHeight ?? 0 })

  /** Where a row is held, the list may have to be scrolled beyond its end. */
  function moveTo(top: number, isHeld: boolean): void {
    if (!list) return
    const gap = isHeld ? Math.max(0, top + list.clientHeight - layout.height) : 0
    ;(list.firstElementChild as HTMLElement).style.marginBottom = `${gap}px`
    list.scrollTop = top
    if (!isHeld) isAtTop = list.scrollTop === 0
    view.setState(measure())
  }

  function take(next: ListLayout, nextKey: string | null): void {
    if (!list) return
    // Where the list has become higher, the browser may have moved its end down by now. A row that is held goes back.
    const before = pointerY === undefined ? measure() : { ...measure(), top: view.getState().top }
    const y = list.getBoundingClientRect().top
    const at = (pointerY ?? -Infinity) - listY + before.top
    const pointedAt = findRow(layout, ({ start, height }) => start <= at && at < start + height)
    const isOther = nextKey !== shownKey
    isFollowing ||= isOther
    // A series that the user has chosen with a key is to be seen, wherever the pointer rests.
    const isChosenElsewhere = isOther && nextKey !== pointedAt?.key && scanSession.getState().isTouched
    const isHeld = pointedAt !== undefined && !isChosenElsewhere
    const top = isHeld ? topHolding(layout, next, before, at) + y - listY : topAfterChange(layout, next, before, isFollowing ? nextKey : null)
    layout = next
    shownKey = nextKey
    listY = y
    moveTo(top, isHeld)
  }

  function noteScrolled(): void {
    const now = measure()
    // The browser also reports the scrolling that `take` has caused.
    if (now.top !== view.getState().top) {
      isFollowing = false
      isAtTop = now.top === 0
    }
    view.setState(now)
  }

  function notePointer({ clientY }: PointerEvent): void {
    pointerY = clientY
    listY = list?.getBoundingClientRect().top ?? 0
  }

  function letGo(): void {
    pointerY = undefined
    moveTo(isAtTop ? 0 : measure().top, false)
    take(layout, shownKey)
  }

  return {
    view,
    take,
    showKeyImages(studyKey) {
      if (list) list.scrollTop = topShowingKeyImages(layout, studyKey, measure())
    },
    mount(element) {
      list = element
      const end = new AbortController()
      const options = { passive: true, signal: end.signal }
      const observer = new ResizeObserver(() => take(layout, shownKey))
      observer.observe(element)
      element.addEventListener('scroll', noteScrolled, options)
      // A list that opens under a resting pointer, as after a choice in the history, holds none of its rows: nobody aims at one yet.
      for (const type of ['pointermove', 'pointerdown'] as const) element.addEventListener(type, notePointer, options)
      element.addEventListener('pointerleave', letGo, options)
      return () => {
        observer.disconnect()
        end.abort()
        list = undefined
      }
    },
  }
}
