import type { ReportNode } from '#shared/dicom/object-records.ts'
import { isolated } from '../../ui/index.ts'
import { valueText } from './report-labels.ts'

/**
 * Writes the whole report as text for the clipboard, indented by two blanks at each level. A section without a name
 * gets no line.
 */
export function reportPlainText(title: string | null, nodes: readonly ReportNode[], t: Parameters<typeof valueText>[1]): string {
  const walk = (children: readonly ReportNode[], depth: number): string[] =>
    children.flatMap((node) => {
      const value = node.type === 'container' ? undefined : valueText(node, t)
      const line = [node.label && isolated(node.label), value].filter((part) => part !== undefined && part !== null && part !== '').join(': ')
      return [...(line ? ['  '.repeat(depth) + line] : []), ...walk(node.children, depth + 1)]
    })
  return [...(title ? [title] : []), ...walk(nodes, 0)].join('\n')
}
