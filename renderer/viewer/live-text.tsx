import { useLayoutEffect, useRef, type ComponentProps } from 'react'
import type { Live } from './live-image.ts'

export type LiveTextProps<T> = Omit<ComponentProps<'span'>, 'children'> & {
  readonly source: Live<T>
  readonly text: (state: T) => string
}

/** A text that follows a fast-moving store by writing its own element; an empty one takes no room. */
export function LiveText<T>({ source, text, ...rest }: LiveTextProps<T>) {
  const element = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const write = () => {
      const node = element.current
      const next = text(source.getState())
      if (!node || node.textContent === next) return
      node.textContent = next
      node.hidden = next === ''
    }
    write()
    return source.subscribe(write)
  }, [source, text])
  return <span ref={element} {...rest} />
}
