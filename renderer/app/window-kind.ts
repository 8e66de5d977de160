import type { AdvancedWindowKind } from '#shared/window-records.ts'

export type WindowKind = 'main' | AdvancedWindowKind

const KIND_BY_ROUTE = new Map<string, WindowKind>([
  ['mpr', 'mpr'],
  ['volume3d', 'volume3d'],
  ['segmentation', 'segmentation'],
  ['curved-mpr', 'curvedMpr'],
])

/** Every window loads the same page; the address fragment says which kind it is. */
export function windowKindOf(fragment: string): WindowKind {
  const route = fragment.replace(/^#?\/?/, '').replace(/\?.*$/s, '')
  return KIND_BY_ROUTE.get(route.toLowerCase()) ?? 'main'
}
