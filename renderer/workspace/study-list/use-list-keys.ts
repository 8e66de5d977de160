import { useMemo, useState, type FocusEvent, type KeyboardEvent, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { findRow, rowsOf, type ListLayout } from './list-layout.ts'

function nextRow(key: string, current: number, last: number): number | undefined {
  if (key === 'ArrowDown') return Math.min(last, current + 1)
  if (key === 'ArrowUp') return Math.max(0, current - 1)
  if (key === 'Home') return 0
  return key === 'End' ? last : undefined
}

/** Makes the list a single stop of the Tab key, at the row `tabStop`. The arrow keys move the focus within the list. */
export function useListKeys(list: RefObject<HTMLElement | null>, layout: ListLayout, selectedKey: string | null) {
  const [focusedKey, setFocusedKey] = useState<string>()
  const tabStop = useMemo(() => {
    const rowOf = (wanted: string | null | undefined) => (wanted ? findRow(layout, ({ key }) => key === wanted) : undefined)
    return rowOf(focusedKey) ?? rowOf(selectedKey) ?? findRow(layout, () => true)
  }, [layout, focusedKey, selectedKey])

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return
    const keys = Array.from(rowsOf(layout), ({ key }) => key)
    const next = nextRow(event.key, keys.indexOf(tabStop?.key ?? ''), keys.length - 1)
    if (next === undefined) return
    event.preventDefault()
    // The next row may be far from the view and must be rendered before it can get the focus.
    flushSync(() => setFocusedKey(keys[next]))
    const row = list.current?.querySelector<HTMLElement>('[tabindex="0"]')
    row?.focus({ preventScroll: true })
    row?.scrollIntoView({ block: 'nearest' })
  }
  const onFocus = ({ target }: FocusEvent<HTMLElement>) => setFocusedKey(target.dataset.row)
  return { tabStop, onKeyDown, onFocus }
}
