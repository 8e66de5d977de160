import { ArrowLeft, X } from 'lucide-react'
import { useLayoutEffect, useRef, type CSSProperties, type ReactNode, type RefObject } from 'react'
import { useTranslation } from 'react-i18next'
import { FeatureRatingButton } from '../../dialogs/index.ts'
import { IconButton, Notice, tooltip } from '../../ui/index.ts'
import { CELL_FLOAT_INSET_PX, CELL_FLOAT_RIGHT_INSET_PX } from '../float/cell-float.ts'
import { MethodPicture } from '../cards/method-picture.tsx'
import { useLesions, usePen, useSpacing } from '../measured/use-measured-cell.ts'
import { activeLesion, type Method } from '../../lesions/index.ts'
import { SpacingDeltaLabel, SpacingGradeChip, SpacingGradeOnlyChip } from '../spacing/spacing-chips.tsx'
import styles from './panel.module.css'
import { usePanelPlace, type Offset } from './panel-place.ts'

type FloatingPanelProps = {
  readonly cell: HTMLElement
  readonly method: Method | null
  readonly offset: Offset
  readonly onMove: (offset: Offset) => void
  /** From a method to the choice of them. */
  readonly onBack: () => void
  readonly onClose: () => void
  readonly children: ReactNode
}

const TITLES = { abc: 'abc.panelTitle', slice: 'slice.panelTitle', auto: 'auto.panelTitle' } as const

/** Lies over the image and can be dragged out of the way by its header. */
export function FloatingPanel({ cell, method, offset, onMove, onBack, onClose, children }: FloatingPanelProps) {
  const spacing = useSpacing()
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const panel = useRef<HTMLElement>(null)
  const body = useRef<HTMLDivElement>(null)
  useKeyboardFocus(panel)
  useSteppingAside(panel, cell)
  // Each method is read from its beginning.
  useLayoutEffect(() => {
    if (method) body.current!.scrollTo(0, 0)
  }, [method])
  const goBack = () => {
    // So is the choice of them.
    body.current!.scrollTo(0, 0)
    onBack()
  }
  const { size, handle } = usePanelPlace(cell, panel, offset, onMove)
  const style = {
    top: CELL_FLOAT_INSET_PX,
    right: CELL_FLOAT_RIGHT_INSET_PX,
    translate: `${offset.x}px ${offset.y}px`,
    width: size.width,
    '--height': `${size.maxHeight / size.scale}px`,
    '--scale': size.scale,
  } as CSSProperties
  return (
    <aside ref={panel} role="dialog" tabIndex={-1} aria-label={t('title')} data-volume-measure-panel="" style={style}
      className={`${styles.float} ${method ? styles.folding : ''}`}
    >
      <div className={styles.panel}>
        <header className={styles.header} {...handle} {...tooltip(t('dragHint'))}>
          {method && <IconButton label={t('back')} icon={<ArrowLeft />} onClick={goBack} />}
          {method && <MethodPicture id={method} size={24} />}
          <h2>{t(method ? TITLES[method] : 'title')}</h2>
          <IconButton label={t('close')} icon={<X />} onClick={onClose} />
          {method && (
            <div>
              {method === 'abc' ? <><span>{t('abc.panelSubtitle')}</span><SpacingGradeChip analysis={spacing} /></> : (
                <><SpacingGradeOnlyChip analysis={spacing} /><SpacingDeltaLabel analysis={spacing} /></>
              )}
            </div>
          )}
        </header>
        {method === 'abc' && <HeightWarning />}
        <div ref={body} className={styles.body}>{children}</div>
        <footer><FeatureRatingButton feature="volume_measure" /></footer>
      </div>
    </aside>
  )
}

/**
 * Who has just asked for a place, a line or a box has the pointer on the panel, and in a small cell the lesion beneath
 * it: the panel lets the pointer fall onto the image, as if it had been moved there.
 */
function useSteppingAside(panel: RefObject<HTMLElement | null>, cell: HTMLElement): void {
  const pen = usePen()
  const busy = useLesions((list) => activeLesion(list).wizard?.busy)
  const isAsked = pen === 'a' || pen === 'b' || busy === 'picking' || busy === 'drawingBox'
  useLayoutEffect(() => {
    const element = panel.current!
    if (!isAsked) return undefined
    const comeBack = () => element.style.removeProperty('pointer-events')
    // What goes away under the pointer still tells the panel of it.
    const hear = ({ target }: Event) => element.contains(target as Node) || comeBack()
    element.style.setProperty('pointer-events', 'none')
    cell.addEventListener('pointerover', hear)
    return () => {
      cell.removeEventListener('pointerover', hear)
      comeBack()
    }
  }, [isAsked, panel, cell])
}

/** Who opens it with the keyboard goes on in it, and afterwards where he was. */
function useKeyboardFocus(panel: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = panel.current!
    const before = document.activeElement
    if (before?.matches(':focus-visible')) element.focus()
    return () => {
      if (before instanceof HTMLElement && element.contains(document.activeElement)) before.focus()
    }
  }, [panel])
}

/** Slices that are not there are not counted, and the volume gets too small: it is to be seen beside every figure. */
function HeightWarning() {
  const spacing = useSpacing()
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.warnings' })
  if (!spacing?.ok || (!spacing.uneven && !spacing.missingSlices)) return null
  return <Notice tone="warning">{t(spacing.missingSlices ? 'missingSlices' : 'uneven')}</Notice>
}
