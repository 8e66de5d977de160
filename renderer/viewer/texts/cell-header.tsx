import { TriangleAlert } from 'lucide-react'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { MAX_FRAMES_PER_FILE } from '#shared/settings/limits.ts'
import { toolHint, toolOf, type ToolId } from '../../tools/index.ts'
import { formatMm, formatNumber, tooltip } from '../../ui/index.ts'
import { isTruncated } from '../loading/stack-frames.ts'
import styles from './cell-header.module.css'
import type { LiveImage } from '../state/slot-runtime.ts'
import { LiveText } from './live-text.tsx'
import { displaySeriesLabel } from './series-label.ts'
import type { StackViewportProps } from '../state/stack-viewport-props.ts'
import type { StackCell } from '../cell/stack-cell.ts'

type CellHeaderProps = {
  readonly cell: StackCell
  readonly patient: StackViewportProps['patient']
  readonly instances: StackViewportProps['instances']
  readonly isActive: boolean
}

/** One line above the image: what is shown, what the mouse does, and what is wrong. */
export function CellHeader({ cell, patient, instances, isActive }: CellHeaderProps) {
  const { t } = useTranslation('viewer')
  const activeTool = useStore(cell.tools.activeTool)
  const phase = useStore(cell.loader.state, (state) => state.phase)
  const hasFailed = phase === 'error'
  const warnings = useWarnings(cell, instances, activeTool)
  const meta = useMemo(() => {
    const series = `${patient.modality || '—'} · ${displaySeriesLabel(patient.seriesDescription, t('viewport.seriesDefault'))}`
    return (image: LiveImage) => facts([series, ...(hasFailed ? [] : imageFacts(image))])
  }, [hasFailed, patient.modality, patient.seriesDescription, t])

  return (
    <div className={styles.header}>
      <LiveText className={styles.meta} source={cell.image} text={meta} />
      {warnings.length > 0 && (
        <span role="status" className={styles.warning} {...tooltip(warnings.join('\n'))}>
          <TriangleAlert aria-hidden />
          {warnings.join(' ')}
        </span>
      )}
      {isActive && phase === 'ready' && warnings.length === 0 && <span className={styles.hint}>{facts(toolHint(activeTool, t).split(' · '))}</span>}
    </div>
  )
}

/** A line that may end before any of its facts, but not within one: neither at a blank nor after a hyphen or a slash. */
const facts = (texts: readonly string[]) =>
  texts.map((text) => text.replaceAll(' ', '\u00a0').replaceAll(/[-–—]|\/(?=\D)/g, '$&\u2060')).join(' ·\u00a0')

function imageFacts({ sliceIndex, sliceTotal, sliceInfo }: LiveImage): readonly string[] {
  const { sliceThickness, pixelSpacing, rows, columns } = sliceInfo
  const texts = [
    `${sliceIndex || '…'}/${sliceTotal || '—'}`,
    sliceThickness !== undefined && `${formatMm(sliceThickness)} mm`,
    // Width first, like the size of the image.
    pixelSpacing && `${pixelSpacing.toReversed().map((mm) => formatMm(mm)).join('×')} mm`,
    rows && columns && `${columns}×${rows}`,
  ]
  return texts.filter((text): text is string => Boolean(text))
}

function useWarnings(cell: StackCell, instances: StackViewportProps['instances'], activeTool: ToolId): readonly string[] {
  const { t } = useTranslation('viewer')
  const { state } = cell.loader
  const failedOnStack = useStore(state, ({ broken }) => broken.size)
  const failed = Math.max(failedOnStack, useStore(cell.reformat.state, ({ volume }) => volume?.unreadableImages ?? 0))
  const total = useStore(state, ({ frames }) => frames.length)
  const hasSpacing = useStore(cell.image, ({ sliceInfo }) => sliceInfo.rows === undefined || sliceInfo.pixelSpacing !== undefined)
  const reformatFailure = useStore(cell.reformat.state, ({ failure }) => failure)
  const number = (value: number) => formatNumber(value, { isCount: true })

  const warnings: string[] = []
  if (reformatFailure) warnings.push(t(reformatFailure))
  if (!hasSpacing && toolOf(activeTool).inMm) warnings.push(t('viewport.measurementWarning'))
  if (isTruncated(instances)) warnings.push(t('viewport.frameCountTruncated', { max: number(MAX_FRAMES_PER_FILE) }))
  // Without any slice on screen the cell itself says what is wrong.
  if (failed > 0 && total > 0) warnings.push(t('viewport.sliceLoadIssues', { failed: number(failed), total: number(total) }))
  return warnings
}
