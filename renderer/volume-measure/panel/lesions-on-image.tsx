import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { createPortal } from 'react-dom'
import { Button, Notice } from '../../ui/index.ts'
import { CutLayer } from '../body/cut-layer.tsx'
import { useLesionBody } from '../body/use-lesion-body.ts'
import { LesionLayer, type LesionLayerProps } from '../draw/lesion-layer.tsx'
import { useActiveLesion, useCellElement, useMeasuredCell, useMeasuredSeries, useStack } from '../measured/use-measured-cell.ts'
import styles from './panel.module.css'

/** Shows the lesions on the image. On a rebuilt plane, it shows where the plane cuts through the active one. */
export function LesionsOnImage(layer: LesionLayerProps) {
  const isRebuilt = useStore(useMeasuredCell().reformat.state, ({ plane }) => plane !== null)
  const { drawing, isHidden } = useActiveLesion()
  const hasOutlines = drawing.regions.size > 0 && !isHidden
  return (
    <>
      <LesionLayer {...layer} />
      {isRebuilt && hasOutlines && <LesionCut />}
    </>
  )
}

function LesionCut() {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const { viewportId } = useMeasuredCell()
  const { drawing, color } = useActiveLesion()
  const element = useCellElement()
  const { instances } = useMeasuredSeries()
  const stack = useStack()
  const { placed, hasFailed, retry } = useLesionBody(drawing, stack, instances)
  if (!element) return null
  if (placed) return createPortal(<CutLayer viewportId={viewportId} placed={placed} color={color} />, element)
  return hasFailed && createPortal(
    <div className={styles.cutFailed}>
      <Notice tone="error" action={<Button onClick={retry}>{t('retryMask')}</Button>}>{t('maskFailed')}</Notice>
    </div>,
    element,
  )
}
