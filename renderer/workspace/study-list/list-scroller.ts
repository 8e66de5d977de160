import { createStore, type StoreApi } from 'zustand/vanilla'
import { layOut, topAfterChange, topShowingKeyImages, type ListLayout, type ListView } from './list-layout.ts'

type ListScroller = {
  /** The part of the list that is on screen. */
  readonly view: StoreApi<ListView>
  /** Controls the scrolling of the element until the answered function is called. */
  mount(element: HTMLElement): () => void
  /**
   * Must be called when the list has changed, or the series that it is to show. That series stays in view until the
   * user scrolls elsewhere.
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

  const measure = (): ListView => ({ top: list?.scrollTop ?? 0, height: list?.clientHeight ?? 0 })

  function take(next: ListLayout, nextKey: string | null): void {
    if (!list) return
    isFollowing ||= nextKey !== shownKey
    list.scrollTop = topAfterChange(layout, next, measure(), isFollowing ? nextKey : null)
    layout = next
    shownKey = nextKey
    view.setState(measure())
  }

  function noteScrolled(): void {
    const now = measure()
    // The browser also reports the scrolling that `take` has caused.
    if (now.top !== view.getState().top) isFollowing = false
    view.setState(now)
  }

  return {
    view,
    take,
    showKeyImages(studyKey) {
      if (list) list.scrollTop = topShowingKeyImages(layout, studyKey, measure())
    },
    mount(element) {
      list = element
      const observer = new ResizeObserver(() => take(layout, shownKey))
      observer.observe(element)
      element.addEventListener('scroll', noteScrolled, { passive: true })
      return () => {
        observer.disconnect()
        element.removeEventListener('scroll', noteScrolled)
        list = undefined
      }
    },
  }
}
