import { Highlighter, Star, TriangleAlert } from 'lucide-react'
import { Fragment, useLayoutEffect, useMemo, useRef, type MouseEvent, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { ImageId } from '../../imaging/index.ts'
import { followSizes, tooltip } from '../../ui/index.ts'
import styles from './corner-overlays.module.css'
import { CursorReadout } from './cursor-readout.tsx'
import type { Cell } from '../cell/cell.ts'
import { usePatientTexts } from '../cell/use-cell.ts'
import type { LiveImage } from '../state/cell-state.ts'
import type { PatientTexts } from '../state/listed-series.ts'
import { useOverlayPreferences } from '../state/overlay-preferences.ts'
import { LiveText } from './live-text.tsx'
import { buildViewportOverlayLines, textsIn, type OverlayContext, type OverlayLines, type OverlayText } from './overlay-lines.ts'
import { passPress } from './pass-press.ts'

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
  const { patientOnViewportEnabled: showsPatient, cursorValueEnabled } = useOverlayPreferences()
  const { lasting, live } = useOverlayLines(usePatientTexts(cell), showsPatient)
  const forms = [besideControl && styles.besideControl, showsPatient && styles.patients, warning && styles.warned]
  const texts: Readonly<Record<OverlayText, ReactNode>> = {
    banner: <LiveText className={styles.banner} source={image} text={live.banner} data-on-image />,
    numbers: <LiveText className={`${styles.patient} ${styles.numbers}`} source={image} text={live.numbers} data-on-image />,
    patient: lasting.patient.map((line, at) => <div key={at} className={styles.patient}><span data-on-image>{line}</span></div>),
    series: lasting.series.map((name) => <SeriesName key={name} name={name} />),
    slice: <LiveText className={styles.slice} source={image} text={live.slice} data-on-image />,
    phase: <LiveText source={image} text={live.phase} data-on-image />,
    window: <LiveText source={image} text={live.window} />,
    technical: <LiveText source={image} text={live.technical} />,
  }
  const corner = (at: Parameters<typeof textsIn>[0]) => textsIn(at).map((text) => <Fragment key={text}>{texts[text]}</Fragment>)
  const pass = (event: MouseEvent<HTMLElement>) => passPress(event, cell.element.getState())

  return (
    <div
      className={[styles.corners, ...forms].filter(Boolean).join(' ')}
      onPointerDown={pass}
      onMouseDown={pass}
      onDoubleClick={pass}
      onContextMenu={pass}
    >
      <div className={`${styles.topLeft} ${isKeyImage && !showsPatient ? styles.floating : ''}`}>
        {isKeyImage && (
          <span className={`${styles.badge} ${styles.keyImage}`} role="img" aria-label={t('common:keyImages.badge')} {...tooltip(t('common:keyImages.badge'))} data-on-image>
            <Star aria-hidden /> <span>{t('common:keyImages.badge')}</span>
          </span>
        )}
        {corner('topLeft')}
        {warning && (
          <span className={`${styles.badge} ${styles.warning}`} data-on-image>
            <TriangleAlert aria-hidden />
            <span {...tooltip(warning)}>{warning}</span>
          </span>
        )}
      </div>
      {hasPresentation && (
        <div className={styles.presentation} role="img" aria-label={t('presentationState.badge')} {...tooltip(t('presentationState.badge'))} data-on-image>
          <Highlighter aria-hidden />
        </div>
      )}
      <div className={styles.topRight}>{corner('topRight')}</div>
      <div className={styles.bottomLeft} data-on-image>
        {corner('bottomLeft')}
        {cursorValueEnabled && <div className={styles.readout}><CursorReadout cell={cell} /></div>}
      </div>
      <div className={styles.bottomRight} data-on-image>{corner('bottomRight')}</div>
    </div>
  )
}

/** A name that has no room takes the pointer for its tooltip. Elsewhere that belongs to the image. */
function SeriesName({ name }: { readonly name: string }) {
  const text = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const node = text.current!
    return followSizes([node], () => node.toggleAttribute('data-cut', node.scrollWidth > node.clientWidth))
  }, [])
  return <span ref={text} className={styles.series} {...tooltip(name)} data-on-image>{name}</span>
}

/** Where a line has no room, it goes on in the next one with a whole part, such as the thickness of the slice. */
const inWholeParts = (line: string) => line.replaceAll(' ', '\u00a0').replaceAll('\u00a0·', ' ·')

/** Answers the lines that a series keeps, and a function for each text that changes with the image. These ask for the same image, so its lines are built only once. */
function useOverlayLines(patient: PatientTexts, showPatient: boolean) {
  const { t } = useTranslation('viewer')
  return useMemo(() => {
    const build = (context: OverlayContext) => buildViewportOverlayLines(context, { anonymize: false, includePatientOnImage: showPatient }, t)
    let builtFor: LiveImage | undefined
    let lines: OverlayLines | undefined
    const linesFor = (image: LiveImage): OverlayLines | undefined => {
      if (image.sliceIndex < 1) return undefined
      if (!lines || image !== builtFor) {
        lines = build({ ...patient, ...image.sliceInfo, ...image.voi, sliceIndex: image.sliceIndex, sliceTotal: image.sliceTotal })
        builtFor = image
      }
      return lines
    }
    const text = (name: OverlayText) => (image: LiveImage) => linesFor(image)?.[name].join('\n') ?? ''
    const inParts = (name: OverlayText) => (image: LiveImage) => linesFor(image)?.[name].map(inWholeParts).join('\n') ?? ''
    return {
      lasting: build({ ...patient, sliceIndex: 1, sliceTotal: 1 }),
      live: {
        banner: text('banner'), numbers: inParts('numbers'), slice: inParts('slice'), phase: text('phase'), window: text('window'), technical: text('technical'),
      },
    }
  }, [patient, showPatient, t])
}
