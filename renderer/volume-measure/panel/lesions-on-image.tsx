import { useTranslation } from 'react-i18next'
import { createPortal } from 'react-dom'
import { Button, Notice } from '../../ui/index.ts'
import { CutLayer } from '../body/cut-layer.tsx'
import { useLesionBody } from '../body/use-lesion-body.ts'
import { LesionLayer, type LesionLayerProps } from '../draw/lesion-layer.tsx'
import type { Lesion } from '../lesions/lesion.ts'
import { useLesions, useMeasuredCell } from '../cards/measured-cell.ts'
import styles from './panel.module.css'

type LesionsOnImageProps = Omit<LesionLayerProps, 'viewportId'> & { readonly isRebuilt: boolean; readonly isTiltCorrected: boolean }

/** As they were drawn, or where another plane cuts through them. */
export function LesionsOnImage({ isRebuilt, isTiltCorrected, ...layer }: LesionsOnImageProps) {
  const { viewportId } = useMeasuredCell()
  const lesions = useLesions((cell) => cell.lesions)
  return (
    <>
      <LesionLayer viewportId={viewportId} {...layer} />
      {isRebuilt && lesions.map((lesion) => lesion.drawing.regions.size > 0 && <LesionCut key={lesion.id} lesion={lesion} isTiltCorrected={isTiltCorrected} />)}
    </>
  )
}

function LesionCut({ lesion: { drawing, color }, isTiltCorrected }: { readonly lesion: Lesion; readonly isTiltCorrected: boolean }) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const { viewportId, series, element } = useMeasuredCell()
  const stack = useLesions((cell) => cell.stack)
  const { placed, hasFailed, retry } = useLesionBody(drawing, stack, series.instances, isTiltCorrected ? 'asTaken' : 'straight')
  if (!element) return null
  if (placed) return createPortal(<CutLayer viewportId={viewportId} placed={placed} color={color} />, element)
  return hasFailed && createPortal(
    <div className={styles.cutFailed}>
      <Notice tone="error" action={<Button onClick={retry}>{t('retryMask')}</Button>}>{t('maskFailed')}</Notice>
    </div>,
    element,
  )
}
