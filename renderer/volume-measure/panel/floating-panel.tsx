import { ArrowLeft, X } from 'lucide-react'
import { useLayoutEffect, useRef, type CSSProperties, type ReactNode, type RefObject } from 'react'
import { useTranslation } from 'react-i18next'
import { FeatureRatingButton } from '../../dialogs/index.ts'
import { IconButton, Notice, SECOND_PRESS_MS, tooltip } from '../../ui/index.ts'
import { CELL_FLOAT_INSET_PX } from '../float/cell-float.ts'
import { useLesions, usePen, useSpacing } from '../measured/use-measured-cell.ts'
import { activeLesion, type Method } from '../../lesions/index.ts'
import { SpacingDeltaLabel, SpacingGradeChip, SpacingGradeOnlyChip } from '../spacing/spacing-chips.tsx'
import { NextStep } from './next-step.tsx'
import styles from './panel.module.css'
import { usePanelPlace, type Offset } from './panel-place.ts'

type FloatingPanelProps = {
  readonly cell: HTMLElement
  readonly method: Method | null
  readonly offset: Offset
  readonly onMove: (offset: Offset) => void
  /** Called for the way back from a method to the choice of methods. */
  readonly onBack: () => void
  readonly onClose: () => void
  readonly children: ReactNode
}

const TITLES = { abc: 'abc.panelTitle', slice: 'slice.panelTitle', auto: 'auto.panelTitle' } as const

/** The panel over the image of a cell. It can be dragged by its header. */
export function FloatingPanel({ cell, method, offset, onMove, onBack, onClose, children }: FloatingPanelProps) {
  const spacing = useSpacing()
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const panel = useRef<HTMLElement>(null)
  const body = useRef<HTMLDivElement>(null)
  useKeyboardFocus(panel)
  const isAsked = useSteppingAside(panel, cell)
  const work = useLesions(({ activeId }) => method && `${method} ${activeId}`)
  // A newly chosen method is shown from its top, and so is the next lesion.
  useLayoutEffect(() => {
    if (work) body.current!.scrollTo(0, 0)
  }, [work])
  const goBack = () => {
    // The choice of methods is shown from its top, too.
    body.current!.scrollTo(0, 0)
    onBack()
  }
  const { place, size, handle } = usePanelPlace(cell, panel, offset, onMove)
  const style = {
    top: CELL_FLOAT_INSET_PX,
    right: size.right,
    translate: `${place.x}px ${place.y}px`,
    width: size.width,
    '--height': `${size.maxHeight / size.scale}px`,
    '--scale': size.scale,
  } as CSSProperties
  return (
    <aside ref={panel} role="dialog" tabIndex={-1} aria-label={t('title')} data-volume-measure-panel="" data-on-image="folding" style={style}
      data-covers={place.x === 0 && place.y === 0 ? 'top-right' : undefined}
      className={`${styles.float} ${method ? styles.folding : ''} ${isAsked ? styles.asked : ''}`}
    >
      <span className={styles.cover} data-on-image="panel" />
      <div className={styles.panel}>
        <header className={styles.header} {...handle} {...tooltip(t('dragHint'))}>
          {method && <IconButton label={t('back')} icon={<ArrowLeft />} onClick={goBack} />}
          <h2>{t(method ? TITLES[method] : 'title')}</h2>
          <IconButton label={t('close')} icon={<X />} onClick={onClose} />
          {method && <NextStep method={method} />}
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
 * Answers whether the user is asked to click or draw on the image. The panel may cover the lesion, and the user has just pressed a button in
 * it. So it makes way for the pointer, and takes it again once that has been elsewhere in the cell, or a finger has tapped the title.
 */
function useSteppingAside(panel: RefObject<HTMLElement | null>, cell: HTMLElement): boolean {
  const pen = usePen()
  const busy = useLesions((list) => activeLesion(list).wizard?.busy)
  const isAsked = pen === 'a' || pen === 'b' || busy === 'picking' || busy === 'drawingBox'
  useLayoutEffect(() => {
    const element = panel.current!
    if (!isAsked) return undefined
    // The second press of those who press everything twice would set a seed or begin a line.
    const leaving = setTimeout(() => element.toggleAttribute('data-aside', true), SECOND_PRESS_MS)
    const comeBack = () => {
      clearTimeout(leaving)
      element.removeAttribute('data-aside')
    }
    // The panel still gets events from elements of its own that disappear under the pointer. These do not count.
    const hear = ({ target }: Event) => element.contains(target as Node) || comeBack()
    const open = () => element.hasAttribute('data-aside') && comeBack()
    // A mouse that rests on the image sends no such event while a finger presses the buttons.
    cell.addEventListener('pointermove', hear)
    element.addEventListener('pointerdown', open)
    return () => {
      cell.removeEventListener('pointermove', hear)
      element.removeEventListener('pointerdown', open)
      comeBack()
    }
  }, [isAsked, panel, cell])
  return isAsked
}

/** If the panel is opened with the keyboard, it gets the focus. When it closes, the focus returns to where it was. */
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

/**
 * Warns of missing or unevenly spaced slices. Where slices are missing, height and volume come out too small. The
 * warning stays in view while the user scrolls.
 */
function HeightWarning() {
  const spacing = useSpacing()
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.warnings' })
  if (!spacing?.ok || (!spacing.uneven && !spacing.missingSlices)) return null
  return <Notice tone="warning">{t(spacing.missingSlices ? 'missingSlices' : 'uneven')}</Notice>
}
