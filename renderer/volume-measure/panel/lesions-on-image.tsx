import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { createPortal } from 'react-dom'
import { Button, Notice } from '../../ui/index.ts'
import { CutLayer } from '../body/cut-layer.tsx'
import { useLesionBody } from '../body/use-lesion-body.ts'
import { LesionLayer, type LesionLayerProps } from '../draw/lesion-layer.tsx'
import type { Lesion } from '../../lesions/index.ts'
import { useCellElement, useLesions, useMeasuredCell, useMeasuredSeries, useStack } from '../measured/use-measured-cell.ts'
import styles from './panel.module.css'

/** As they were drawn, or where another plane cuts through them. */
export function LesionsOnImage(layer: LesionLayerProps) {
  const isRebuilt = useStore(useMeasuredCell().reformat.state, ({ plane }) => plane !== null)
  const lesions = useLesions((list) => list.lesions)
  return (
    <>
      <LesionLayer {...layer} />
      {isRebuilt && lesions.map((lesion) => lesion.drawing.regions.size > 0 && <LesionCut key={lesion.id} lesion={lesion} />)}
    </>
  )
}

function LesionCut({ lesion: { drawing, color } }: { readonly lesion: Lesion }) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const { viewportId, reformat } = useMeasuredCell()
  const element = useCellElement()
  const { instances } = useMeasuredSeries()
  const stack = useStack()
  // The plane was rebuilt with the gantry's tilt taken out.
  const isTiltCorrected = useStore(reformat.state, ({ volume }) => volume?.tiltCorrection.applied === true)
  const { placed, hasFailed, retry } = useLesionBody(drawing, stack, instances, isTiltCorrected ? 'asTaken' : 'straight')
  if (!element) return null
  if (placed) return createPortal(<CutLayer viewportId={viewportId} placed={placed} color={color} />, element)
  return hasFailed && createPortal(
    <div className={styles.cutFailed}>
      <Notice tone="error" action={<Button onClick={retry}>{t('retryMask')}</Button>}>{t('maskFailed')}</Notice>
    </div>,
    element,
  )
}
