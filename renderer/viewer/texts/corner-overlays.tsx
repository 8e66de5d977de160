import { Highlighter, Star, TriangleAlert } from 'lucide-react'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { ImageId } from '../../imaging/index.ts'
import { tooltip } from '../../ui/index.ts'
import styles from './corner-overlays.module.css'
import { CursorReadout } from './cursor-readout.tsx'
import type { Cell } from '../cell/cell.ts'
import { usePatientTexts } from '../cell/use-cell.ts'
import type { LiveImage } from '../state/cell-state.ts'
import type { PatientTexts } from '../state/listed-series.ts'
import { useOverlayPreferences } from '../state/overlay-preferences.ts'
import { LiveText } from './live-text.tsx'
import { buildViewportOverlayLines, type OverlayLines } from './overlay-lines.ts'

type CornerOverlaysProps = {
  readonly cell: Cell
  /** The images of the series that somebody has found important. */
  readonly keyImages: ReadonlySet<ImageId> | undefined
  /** What somebody has found wrong with images. */
  readonly warnings: ReadonlyMap<ImageId, string>
  /** Whether there is a control in the upper left corner, beside which the texts must stand. */
  readonly besideControl: boolean
}

export function CornerOverlays({ cell, keyImages, warnings, besideControl }: CornerOverlaysProps) {
  const { image } = cell
  const { t } = useTranslation(['viewer', 'common'])
  const isKeyImage = useStore(image, ({ imageId = '' }) => keyImages?.has(imageId) ?? false)
  const warning = useStore(image, ({ imageId = '' }) => warnings.get(imageId))
  const hasPresentation = useStore(cell.state, ({ saved }) => saved.matching.length > 0)
  const { patientOnViewportEnabled, cursorValueEnabled } = useOverlayPreferences()
  const linesOf = useOverlayLines(usePatientTexts(cell), patientOnViewportEnabled)

  return (
    <div className={`${styles.corners} ${besideControl ? styles.besideControl : ''} ${patientOnViewportEnabled ? '' : styles.anonymous}`}>
      <div className={styles.topLeft} data-on-image>
        {isKeyImage && (
          <span className={`${styles.badge} ${styles.keyImage}`} data-first-line>
            <Star aria-hidden /> {t('common:keyImages.badge')}
          </span>
        )}
        <LiveText className={styles.banner} source={image} text={linesOf.banner} />
        <LiveText className={styles.patient} source={image} text={linesOf.topLeft} />
        {warning && (
          <span className={`${styles.badge} ${styles.warning}`}>
            <TriangleAlert aria-hidden />
            <span {...tooltip(warning)}>{warning}</span>
          </span>
        )}
      </div>
      {hasPresentation && (
        <div className={styles.presentation} role="img" aria-label={t('presentationState.badge')} {...tooltip(t('presentationState.badge'))} data-on-image data-first-line>
          <Highlighter aria-hidden />
        </div>
      )}
      <div className={styles.topRight} data-on-image>
        <LiveText className={styles.patient} source={image} text={linesOf.topRightPhi} />
        <LiveText className={styles.series} source={image} text={linesOf.topRight} />
      </div>
      <div className={styles.bottomLeft} data-on-image>
        <LiveText source={image} text={linesOf.bottomLeft} />
        {cursorValueEnabled && <div className={styles.readout}><CursorReadout cell={cell} /></div>}
      </div>
      <div className={styles.bottomRight} data-on-image>
        <LiveText source={image} text={linesOf.bottomRight} />
      </div>
    </div>
  )
}

/** Answers a function for the text of each corner. All corners ask for the same image, so its lines are built only once. */
function useOverlayLines(patient: PatientTexts, showPatient: boolean) {
  const { t } = useTranslation('viewer')
  return useMemo(() => {
    let builtFor: LiveImage | undefined
    let lines: OverlayLines | undefined
    const linesFor = (image: LiveImage): Partial<OverlayLines> => {
      if (image.sliceIndex < 1) return {}
      if (!lines || image !== builtFor) {
        const context = { ...patient, ...image.sliceInfo, ...image.voi, sliceIndex: image.sliceIndex, sliceTotal: image.sliceTotal }
        lines = buildViewportOverlayLines(context, { anonymize: false, includePatientOnImage: showPatient }, t)
        builtFor = image
      }
      return lines
    }
    const corner = (name: Exclude<keyof OverlayLines, 'bannerLine'>) => (image: LiveImage) => linesFor(image)[name]?.join('\n') ?? ''
    return {
      banner: (image: LiveImage) => linesFor(image).bannerLine ?? '',
      topLeft: corner('topLeft'),
      topRightPhi: corner('topRightPhi'),
      topRight: corner('topRight'),
      bottomLeft: corner('bottomLeft'),
      bottomRight: corner('bottomRight'),
    }
  }, [patient, showPatient, t])
}
