import { Box } from 'lucide-react'
import { useState } from 'react'
import { createPortal } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { reportUsage } from '../../analytics/index.ts'
import { Button, tooltip } from '../../ui/index.ts'
import { useActiveLesion, useCellElement, useLesions, useMeasuredCell, useMeasuredSeries, useStack } from '../measured/use-measured-cell.ts'
import { LesionPreview } from '../preview/lesion-preview.tsx'
import styles from './cards.module.css'

/** The 3-D view needs at least this many outlines. */
export const LEAST_OUTLINES_3D = 3

/** The button that opens the 3-D view of the active lesion. */
export function Lesion3dButton({ method, canShow }: { readonly method: 'slice' | 'auto'; readonly canShow: boolean }) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.slice.preview' })
  const { modality } = useMeasuredSeries()
  const slices = useActiveLesion().drawing.regions.size
  const [isOpen, setOpen] = useState(false)
  const open = () => {
    setOpen(true)
    reportUsage({ type: 'volumeMeasured', step: 'preview_3d', method, slices, ...(method === 'auto' && { modality }) })
  }
  return (
    <>
      <Button icon={<Box />} disabled={!canShow} onClick={open} {...tooltip(t(canShow ? 'open' : 'needOutlines'))}>{t('openShort')}</Button>
      {!canShow && <p className={styles.hint}>{t('needOutlines')}</p>}
      {isOpen && <Preview method={method} onClose={() => setOpen(false)} />}
    </>
  )
}

function Preview({ method, onClose }: { readonly method: 'slice' | 'auto'; readonly onClose: () => void }) {
  const cell = useMeasuredCell()
  const element = useCellElement()
  const { instances, modality } = useMeasuredSeries()
  const stack = useStack()
  const lesions = useLesions((list) => list.lesions)
  const lesion = useActiveLesion()
  // The view stands outside of the panel, since everything in the panel is scaled.
  return createPortal(
    <LesionPreview
      cell={cell}
      stack={stack}
      instances={instances}
      element={element}
      lesion={lesion}
      others={lesions.filter((each) => each !== lesion && each.drawing.regions.size > 0)}
      onPartsChosen={(action) =>
        reportUsage({
          type: 'volumeMeasured', step: 'correction_used', method, tool: action === 'remove' ? 'part_remove' : 'part_keep_only',
          ...(method === 'auto' && { modality }),
        })}
      onClose={onClose}
    />,
    document.body,
  )
}
