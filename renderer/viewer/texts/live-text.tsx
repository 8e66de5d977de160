import { useLayoutEffect, useRef, type ComponentProps } from 'react'
import type { Live } from '../state/live.ts'

type LiveTextProps<T> = Omit<ComponentProps<'span'>, 'children'> & {
  readonly source: Live<T>
  readonly text: (state: T) => string
}

/** Any faster, digits are a blur to the eye, while each change costs the browser as much as the image does. */
const READABLE_MS = 100

/** A text that follows a fast-moving store by writing its own element; an empty one takes no room. */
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
