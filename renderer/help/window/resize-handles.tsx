import { useRef, type PointerEvent } from 'react'
import styles from './help-modal.module.css'
import { RESIZE_HANDLES, resizeHelpSize, type HelpSize, type ResizeEdge } from './help-size.ts'

type ResizeHandlesProps = { readonly size: HelpSize; readonly onResize: (size: HelpSize) => void }

/** Invisible strips along the edges of the help, by which the user can change its size. */
export function ResizeHandles({ size, onResize }: ResizeHandlesProps) {
  const start = useRef<{ readonly size: HelpSize; readonly x: number; readonly y: number }>(null)
  const startResize = (event: PointerEvent<HTMLDivElement>) => {
    if (event.button !== 0) return
    event.preventDefault()
    event.currentTarget.setPointerCapture(event.pointerId)
    start.current = { size, x: event.clientX, y: event.clientY }
  }
  const resize = (edge: ResizeEdge, { clientX, clientY }: PointerEvent) => {
    if (!start.current) return
    const { size: from, x, y } = start.current
    onResize(resizeHelpSize(from, edge, clientX - x, clientY - y, innerWidth, innerHeight))
  }
  return RESIZE_HANDLES.map((edge) => (
    <div
      key={edge}
      className={styles.handle}
      data-edge={edge}
      onPointerDown={startResize}
      onPointerMove={(event) => resize(edge, event)}
      onLostPointerCapture={() => (start.current = null)}
    />
  ))
}
