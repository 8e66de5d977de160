import { Highlighter, Star, TriangleAlert } from 'lucide-react'
import { useMemo, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { countMissingFrames } from '#shared/images/instance-predicates.ts'
import { MAX_FRAMES_PER_FILE } from '#shared/settings/limits.ts'
import type { ImageId } from '../../imaging/index.ts'
import { toolOf, type ToolId } from '../../tools/index.ts'
import { formatMeasured, formatNumber, isolated, tooltip } from '../../ui/index.ts'
import { isTruncated } from '../loading/stack-frames.ts'
import { useInstances, useIsActive, usePatientTexts } from '../cell/use-cell.ts'
import { linkedViews } from '../state/linked-views.ts'
import type { LiveImage } from '../state/cell-state.ts'
import { useOverlayPreferences } from '../state/overlay-preferences.ts'
import styles from './cell-header.module.css'
import { CursorReadout } from './cursor-readout.tsx'
import { LiveText } from './live-text.tsx'
import { mouseHint } from './mouse-hint.ts'
import { windowLine } from './overlay-lines.ts'
import { displaySeriesLabel } from './series-label.ts'
import type { Cell } from '../cell/cell.ts'

type CellHeaderProps = {
  readonly cell: Cell
  /** Whether it also says what the corners of other images do, which are left to the machine's own texts here. */
  readonly saysAll: boolean
  readonly keyImages: ReadonlySet<ImageId> | undefined
  /** What somebody has found wrong with images. */
  readonly rejections: ReadonlyMap<ImageId, string>
  readonly children: ReactNode
}

/** The line above the image. It says what the cell shows, what the mouse does and what is wrong. */
export function CellHeader({ cell, saysAll, keyImages, rejections, children }: CellHeaderProps) {
  const { t } = useTranslation(['viewer', 'common'])
  const activeTool = useStore(cell.tools.activeTool)
  const isLoading = useStore(cell.loader.state, ({ phase }) => phase === 'loading')
  const rejection = useStore(cell.image, ({ imageId = '' }) => (saysAll ? rejections.get(imageId) : undefined))
  const isKeyImage = useStore(cell.image, ({ imageId = '' }) => saysAll && (keyImages?.has(imageId) ?? false))
  const hasPresentation = useStore(cell.state, ({ saved }) => saysAll && saved.matching.length > 0)
  const warnings = [...(rejection ? [rejection] : []), ...useWarnings(cell, activeTool)]
  const isActive = useIsActive(cell)
  const picksPoint = useStore(linkedViews, ({ cursor }) => cursor) && isActive
  const hint = useStore(cell.lesions, (lesions) => mouseHint({ activeTool, lesions, picksPoint }, t))
  const { modality, seriesDescription } = usePatientTexts(cell)
  const { cursorValueEnabled } = useOverlayPreferences()
  const meta = useMemo(() => {
    const series = isolated(displaySeriesLabel({ seriesDescription, modality }, t('viewport.seriesDefault')))
    return (image: LiveImage) => {
      const { sliceIndex, sliceTotal, sliceInfo, voi } = image
      const number = `${sliceIndex || (isLoading ? '…' : 0)}/${sliceTotal || '—'}`
      // The end is cut off where room is short. The window must be in sight while the hand changes it.
      const facts = saysAll ? [...windowLine({ ...voi }, t), ...(sliceInfo.ultrasoundUncalibrated ? [t('overlays.ultrasoundUncalibrated')] : [])] : []
      return [modality || '—', series, number, ...facts, ...sizesOf(image)].join(' · ')
    }
  }, [saysAll, isLoading, modality, seriesDescription, t])

  return (
    <div className={`viewerToolbar ${styles.header}`}>
      {children}
      <div className={styles.facts}>
        <LiveText className={`viewerMeta ${styles.meta}`} source={cell.image} text={meta} {...tooltip('')} />
        {saysAll && cursorValueEnabled && <div className={styles.value}><CursorReadout cell={cell} /></div>}
        <span className={`viewerHint ${styles.hint}`} {...tooltip(hint)}>{hint}</span>
      </div>
      {isKeyImage && <Sign name={t('common:keyImages.badge')}><Star fill="currentcolor" aria-hidden /></Sign>}
      {hasPresentation && <Sign name={t('presentationState.badge')}><Highlighter aria-hidden /></Sign>}
      {warnings.length > 0 && (
        <span role="status" className={`viewerMeasureWarning ${styles.warning}`} {...tooltip(warnings.join('\n'))}>
          <TriangleAlert aria-hidden />
          {warnings.join(' ')}
        </span>
      )}
    </div>
  )
}

const Sign = ({ name, children }: { readonly name: string; readonly children: ReactNode }) =>
  <span className={styles.sign} role="img" aria-label={name} {...tooltip(name)}>{children}</span>

function sizesOf({ sliceInfo }: LiveImage): readonly string[] {
  const { sliceThickness, pixelSpacing, calibrated, rows, columns } = sliceInfo
  const { spacing = pixelSpacing, mark = '' } = calibrated ?? {}
  const texts = [
    sliceThickness !== undefined && `${formatMeasured(sliceThickness)} mm`,
    // The width comes first, as in the size of the image. DICOM states the height first.
    spacing && `${spacing.toReversed().map((mm) => formatMeasured(mm)).join('×')} mm${mark && ` ${mark}`}`,
    rows && columns && `${columns}×${rows}`,
  ]
  return texts.filter((text): text is string => Boolean(text))
}

function useWarnings(cell: Cell, activeTool: ToolId): readonly string[] {
  const { t } = useTranslation('viewer')
  const instances = useInstances(cell)
  const { state } = cell.loader
  const failedOnStack = useStore(state, ({ broken }) => broken.size)
  const failed = Math.max(failedOnStack, useStore(cell.reformat.state, ({ volume }) => volume?.unreadableImages ?? 0))
  const missing = countMissingFrames(instances)
  const total = useStore(state, ({ phase, frames }) => (phase === 'ready' ? frames.length : 0))
  const hasSpacing = useStore(cell.image, ({ sliceInfo }) => sliceInfo.rows === undefined || sliceInfo.pixelSpacing !== undefined || sliceInfo.isCalibrated)
  const warns = useStore(cell.tools.warns)
  const reformatFailure = useStore(cell.reformat.state, ({ failure }) => failure)
  const number = (value: number) => formatNumber(value, { isCount: true })

  const warnings: string[] = []
  // There is hardly room for both, and who measures has gone on from the plane that failed.
  if (warns && !hasSpacing && toolOf(activeTool).inMm) warnings.push(t('viewport.measurementWarning'))
  else if (reformatFailure) warnings.push(t(reformatFailure))
  if (missing === 0 && isTruncated(instances)) warnings.push(t('viewport.frameCountTruncated', { max: number(MAX_FRAMES_PER_FILE) }))
  // Where no image can be shown, a message in its place says so.
  if (failed + missing > 0 && total > 0) warnings.push(t('viewport.sliceLoadIssues', { failed: number(failed + missing), total: number(total + missing) }))
  return warnings
}
