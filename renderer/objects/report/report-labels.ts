import type { ReportNode } from '#shared/dicom/object-records.ts'
import { isolated } from '../../ui/index.ts'

/** The texts for items that have no text of their own. */
const REFERENCES = {
  image: 'report.imageReference',
  composite: 'report.compositeReference',
  waveform: 'report.waveformReference',
  coordinates: 'report.coordinates',
} as const

type LabelKey = (typeof REFERENCES)[keyof typeof REFERENCES] | 'report.unsupported'

/** The value of an item as text, which keeps to itself beside a label in another direction. A container has none. */
export function valueText(node: Exclude<ReportNode, { type: 'container' }>, t: (key: LabelKey) => string): string {
  switch (node.type) {
    case 'text':
      return isolated(node.text)
    case 'num':
      return [node.value, node.unit].filter(Boolean).map(isolated).join(' ')
    case 'reference':
      return t(REFERENCES[node.refKind])
    case 'unsupported':
      return t('report.unsupported')
  }
}
