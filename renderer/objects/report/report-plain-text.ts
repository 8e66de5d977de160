import type { ReportNode } from '#shared/dicom/object-records.ts'
import { isolated } from '../../ui/index.ts'
import { valueText } from './report-labels.ts'

/**
 * Writes the whole report as text for the clipboard, indented by two blanks at each level. A section without a name
 * gets no line.
 */
export function reportPlainText(title: string | null, nodes: readonly ReportNode[], t: Parameters<typeof valueText>[1]): string {
  const lineOf = (node: ReportNode): string | undefined => {
    const label = node.label && isolated(node.label)
    if (node.type === 'container') return label || undefined
    return (label ? `${label}: ` : '') + valueText(node, t)
  }
  const walk = (children: readonly ReportNode[], depth: number): string[] =>
    children.flatMap((node) => {
      const line = lineOf(node)
      return [...(line === undefined ? [] : ['  '.repeat(depth) + line]), ...walk(node.children, depth + 1)]
    })
  return [...(title ? [title] : []), ...walk(nodes, 0)].join('\n')
}
