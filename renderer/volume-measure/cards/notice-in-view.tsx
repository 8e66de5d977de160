import { useLayoutEffect, useRef, type ComponentProps } from 'react'
import { Notice } from '../../ui/index.ts'

/**
 * A message that the panel scrolls to when it appears, since its place may be out of sight. Give it a key that changes with the
 * message.
 */
export function NoticeInView(props: ComponentProps<typeof Notice>) {
  const place = useRef<HTMLDivElement>(null)
  // The panel's own scrolling, such as that to a step that opens, comes after this and so has the last word.
  useLayoutEffect(() => {
    // Newer browsers answer a promise here, which React would take for the effect's clean-up.
    place.current!.scrollIntoView({ block: 'nearest' })
  }, [])
  return <div ref={place}><Notice {...props} /></div>
}
