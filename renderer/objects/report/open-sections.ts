/**
 * Keeps which sections of a report are open. A section is identified by its path, which names the index of each item
 * that leads to it: "0.2.1".
 */
import type { ReportNode } from '#shared/dicom/object-records.ts'

export type OpenSections = {
  readonly mode: 'default' | 'all-open' | 'all-closed'
  /** The sections that the user has opened or closed since the mode was chosen. */
  readonly toggles: ReadonlyMap<string, boolean>
}

export const OPEN_AT_FIRST: OpenSections = { mode: 'default', toggles: new Map() }
const OPEN_LEVELS = 2

export const childPath = (path: string, index: number): string => (path === '' ? String(index) : `${path}.${index}`)

export function isOpen({ mode, toggles }: OpenSections, path: string): boolean {
  return toggles.get(path) ?? (mode === 'default' ? path.split('.').length <= OPEN_LEVELS : mode === 'all-open')
}

export function toggled(sections: OpenSections, path: string): OpenSections {
  return { ...sections, toggles: new Map(sections.toggles).set(path, !isOpen(sections, path)) }
}

/** Answers the paths of all sections. */
export function collectContainers(nodes: readonly ReportNode[], parent = ''): readonly string[] {
  return nodes.flatMap((node, index) => {
    const path = childPath(parent, index)
    return [...(node.type === 'container' ? [path] : []), ...collectContainers(node.children, path)]
  })
}
