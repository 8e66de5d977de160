import { useLayoutEffect, useRef, type ComponentProps } from 'react'
import type { Live } from '../state/live.ts'

type LiveTextProps<T> = Omit<ComponentProps<'span'>, 'children'> & {
  readonly source: Live<T>
  readonly text: (state: T) => string
}

/** The text changes at most this often. Nobody could read it any faster, and each change costs as much time as an image. */
const READABLE_MS = 100

/** Shows a text that changes often. It is written straight into the page without React. An empty text takes no room. A tooltip follows the text. */
export function LiveText<T>({ source, text, ...rest }: LiveTextProps<T>) {
  const element = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    let writtenAt = -Infinity
    let timer: ReturnType<typeof setTimeout> | undefined
    const write = () => {
      clearTimeout(timer)
      timer = undefined
      writtenAt = performance.now()
      const node = element.current
      const next = text(source.getState())
      if (!node || node.textContent === next) return
      node.textContent = next
      if (node.dataset.tooltip !== undefined) node.dataset.tooltip = next
      node.hidden = next === ''
    }
    write()
    const unsubscribe = source.subscribe(() => {
      const wait = writtenAt + READABLE_MS - performance.now()
      if (wait <= 0) write()
      else timer ??= setTimeout(write, wait)
    })
    return () => {
      clearTimeout(timer)
      unsubscribe()
    }
  }, [source, text])
  return <span ref={element} {...rest} />
}
