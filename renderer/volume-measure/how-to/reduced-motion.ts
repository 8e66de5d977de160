/*
 * Tells components whether the system asks for less motion and renders them again on a change;
 * without `matchMedia` the answer is false.
 */
import { useSyncExternalStore } from 'react'

const preference = typeof matchMedia === 'function' ? matchMedia('(prefers-reduced-motion: reduce)') : undefined

function follow(notify: () => void): () => void {
  preference?.addEventListener('change', notify)
  return () => preference?.removeEventListener('change', notify)
}

export const usePrefersReducedMotion = (): boolean => useSyncExternalStore(follow, () => preference?.matches ?? false)
