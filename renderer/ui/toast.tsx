/** Short messages at the foot of the window that go away by themselves. What needs an answer belongs in a Dialog. */
import { useLayoutEffect, useRef, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { Notice, type NoticeTone } from './notice.tsx'
import styles from './toast.module.css'

type Toast = { readonly id: number; readonly tone: NoticeTone; readonly content: ReactNode }

const SHOWN_MS = 5000
const toasts = createStore<readonly Toast[]>(() => [])
let lastId = 0

export function showToast(content: ReactNode, tone: NoticeTone = 'info'): void {
  const id = ++lastId
  toasts.setState((shown) => [...shown, { id, tone, content }], true)
  setTimeout(() => toasts.setState((shown) => shown.filter((toast) => toast.id !== id), true), SHOWN_MS)
}

export function ToastLayer() {
  const shown = useStore(toasts)
  const layer = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (shown.length === 0) return
    const element = layer.current
    // Showing it again lifts it above a dialog that opened meanwhile.
    element?.showPopover()
    return () => element?.hidePopover()
  }, [shown])
  return (
    <div ref={layer} popover="manual" className={styles.layer}>
      {shown.map(({ id, tone, content }) => (
        <Notice key={id} tone={tone}>
          {content}
        </Notice>
      ))}
    </div>
  )
}
