/**
 * Writes lines to the console that help to find a fault. Only the categories that are switched on in the page's storage
 * are written.
 */
import { readStored } from './page-storage.ts'

const CATEGORIES = ['linked-scroll', '3d-cursor', 'ref-lines', 'viewport-load', 'viewport-coord', 'drag-drop', 'cd-load', 'mip-jump'] as const
type DebugCategory = (typeof CATEGORIES)[number]

const SWITCH_KEY = 'DEBUG_CATEGORIES'

export function readCategories(text: string | null | undefined): ReadonlySet<DebugCategory> {
  if (text === '*' || text === 'all') return new Set(CATEGORIES)
  const named = (text ?? '').split(',').map((name) => name.trim())
  return new Set(CATEGORIES.filter((category) => named.includes(category)))
}

let active: ReadonlySet<DebugCategory> | undefined

export function textOf(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value
  try {
    return JSON.stringify(value)
  } catch {
    return String(value)
  }
}

/** A change of the switch takes effect with the next page, since it is read only once. */
export function debugLog(category: DebugCategory, ...values: readonly unknown[]): void {
  active ??= readCategories(readStored(SWITCH_KEY))
  if (active.has(category)) console.log(`[${category}]`, ...values.map(textOf))
}
