import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { createPortal } from 'react-dom'
import { Button, Notice } from '../../ui/index.ts'
import { CutLayer } from '../body/cut-layer.tsx'
import { useLesionBody } from '../body/use-lesion-body.ts'
import { LesionLayer, type LesionLayerProps } from '../draw/lesion-layer.tsx'
import type { Lesion } from '../../lesions/index.ts'
import { useCellElement, useLesions, useMeasuredCell, useMeasuredSeries, useStack } from '../measured/use-measured-cell.ts'
import { drawingOfSaved } from '../results/saved-drawing.ts'
import styles from './panel.module.css'

/** Shows the lesions on the image. On a rebuilt plane, it shows where the plane cuts through them. */
export function LesionsOnImage(layer: LesionLayerProps) {
  const isRebuilt = useStore(useMeasuredCell().reformat.state, ({ plane }) => plane !== null)
  const lesions = useLesions((list) => list.lesions)
  const stack = useStack()
  const saved = useMemo(() => (isRebuilt ? layer.saved.flatMap((record) => {
    const drawing = drawingOfSaved(record, stack)
    return drawing ? { id: record.id, color: record.color, drawing } : []
  }) : []), [isRebuilt, layer.saved, stack])
  return (
    <>
      <LesionLayer {...layer} />
      {isRebuilt && [...lesions, ...saved].map((lesion) => lesion.drawing.regions.size > 0 && <LesionCut key={lesion.id} lesion={lesion} />)}
    </>
  )
}

function LesionCut({ lesion: { drawing, color } }: { readonly lesion: Pick<Lesion, 'drawing' | 'color'> }) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const { viewportId } = useMeasuredCell()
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
