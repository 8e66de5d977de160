import { ADVANCED_WINDOW_KINDS, advancedWindowKinds } from '#shared/windows/advanced-window-kinds.ts'
import type { AdvancedWindowKind } from '#shared/windows/window-records.ts'

export type WindowKind = 'main' | AdvancedWindowKind

const KIND_BY_ROUTE = new Map<string, WindowKind>(advancedWindowKinds.map((kind) => [ADVANCED_WINDOW_KINDS[kind].route, kind]))

/** Every window loads the same page. The address fragment says which kind of window it is. */
export function windowKindOf(fragment: string): WindowKind {
  const route = fragment.replace(/^#?\/?/, '').replace(/\?.*$/s, '')
  return KIND_BY_ROUTE.get(route.toLowerCase()) ?? 'main'
}
