/*
 * Draws the nodes of a report as nested rows, calling itself for the children of each node. It
 * holds no state: whether a section is open is looked up by its path, and a press hands that path
 * to the caller, who must pass the changed sections back in.
 */
import { ChevronRight } from 'lucide-react'
import type { CSSProperties } from 'react'
import { useTranslation } from 'react-i18next'
import type { ReportNode } from '#shared/dicom/object-records.ts'
import { isolated } from '../../ui/index.ts'
import { childPath, isOpen, type OpenSections } from './open-sections.ts'
import { valueText } from './report-labels.ts'
import styles from './report-pane.module.css'

type ReportTreeProps = {
  readonly nodes: readonly ReportNode[]
  readonly sections: OpenSections
  readonly onToggle: (path: string) => void
  /** The path of the item that contains the nodes. */
  readonly path?: string
  readonly depth?: number
}

/**
 * Deeper levels share this indent, so that long chains of items do not run out of the pane.
 */
const MAX_INDENT = 6

/**
 * `tree` holds `sections` and `onToggle`, which go down unchanged, while path and depth change at
 * each level.
 */
export function ReportTree({ nodes, path = '', depth = 1, ...tree }: ReportTreeProps) {
  return nodes.map((node, index) => {
    const own = childPath(path, index)
    // Only sections can be folded; children of a value are shown whenever the value is. Children
    // of a closed section are not rendered, yet their own state is kept by the caller and returns
    // when the section is opened again.
    const hasChildren = node.children.length > 0 && (node.type !== 'container' || isOpen(tree.sections, own))
    return (
      // The nodes of a report never change, so an index identifies them.
      // oxlint-disable-next-line react/no-array-index-key
      <div key={own}>
        <div className={styles.item} style={{ '--indent': Math.min(depth, MAX_INDENT) } as CSSProperties}>
          {node.type === 'container' ? (
            <SectionTitle label={node.label} depth={depth} isOpen={isOpen(tree.sections, own)} onToggle={() => tree.onToggle(own)} />
          ) : (
            <Value node={node} />
          )}
        </div>
        {hasChildren && <ReportTree nodes={node.children} path={own} depth={depth + 1} {...tree} />}
      </div>
    )
  })
}

type SectionTitleProps = { readonly label: string | null; readonly depth: number; readonly isOpen: boolean; readonly onToggle: () => void }

function SectionTitle({ label, depth, isOpen, onToggle }: SectionTitleProps) {
  // The title of the report is the h1, so sections start at h2. From the second level on all are
  // h3, and `data-depth` tells the second from the deeper ones.
  const Heading = depth === 1 ? 'h2' : 'h3'
  return (
    <Heading className={styles.section} data-depth={Math.min(depth, 3)}>
      <button type="button" aria-expanded={isOpen} onClick={onToggle}>
        <ChevronRight aria-hidden />
        {label ?? '—'}
      </button>
    </Heading>
  )
}

function Value({ node }: { readonly node: Exclude<ReportNode, { type: 'container' }> }) {
  const { t } = useTranslation()
  // References and unsupported items show a general text in place of a value, and so get another
  // style.
  const hasValue = node.type === 'text' || node.type === 'num'
  return (
    <p className={hasValue ? styles.value : styles.reference}>
      {node.label && <span className={styles.label}>{`${isolated(node.label)}: `}</span>}
      <bdi>{valueText(node, t)}</bdi>
    </p>
  )
}
