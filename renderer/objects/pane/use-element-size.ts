import { useLayoutEffect, useState } from 'react'
import { followSizes } from '../../ui/index.ts'

type Size = { readonly width: number; readonly height: number }

/** The size of the room inside an element, without its scroll bars. It is 0 by 0 before the element exists. */
export function useElementSize(element: HTMLElement | null): Size {
  const [size, setSize] = useState<Size>({ width: 0, height: 0 })
  useLayoutEffect(() => {
    if (!element) return undefined
    const measure = () =>
      setSize((known) => {
        const { clientWidth: width, clientHeight: height } = element
        return known.width === width && known.height === height ? known : { width, height }
      })
    measure()
    return followSizes([element], measure)
  }, [element])
  return size
}
