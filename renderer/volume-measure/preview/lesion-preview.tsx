import { useEffect, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { isCoarse } from '../../../workers/lesions/body/body.ts'
import { reportUsage } from '../../analytics/index.ts'
import { FeatureRatingButton } from '../../dialogs/index.ts'
import { Button, Dialog, Notice, Spinner } from '../../ui/index.ts'
import { volumeOfPartsCm3 } from '../body/lesion-parts.ts'
import { stackAxesOf } from '../body/stack-axes.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'
import { reportFailure } from '../measured/report-failure.ts'
import type { Stack } from '../measured/stack.ts'
import { LesionRings } from './lesion-rings.tsx'
import styles from './lesion-preview.module.css'
import {
  FIRST_EYE, FIRST_TILT, projectionOf, seenAt, surfaceAt, tiltedBy, tiltedProjection, turnedBy, type Eye,
} from './projection.ts'
import { PartsList } from './parts-list.tsx'
import { SolidView } from './solid-view.tsx'
import { planeCorners, spaceOf } from './space.ts'
import { TurningView } from './turning-view.tsx'
import { useCellCorner } from '../float/use-cell-corner.ts'
import { useLesionShapes, type PreviewedLesion } from './use-lesion-shapes.ts'
import { useShownPlane } from './use-shown-plane.ts'
import { usePartChoice, type PartAction } from './use-part-choice.ts'

type LesionPreviewProps = {
  readonly cell: MeasuredCell
  readonly stack: Stack
  readonly instances: readonly InstanceRecord[]
  /** The view opens in the corner of this cell, or in the middle of the window if it is null. */
  readonly element: Element | null
  readonly lesion: PreviewedLesion
  readonly others: readonly PreviewedLesion[]
  /** True for saved lesions. They are shown together and cannot be changed here. */
  readonly isSaved?: boolean
  readonly onPartsChosen?: (action: PartAction) => void
  readonly onClose: () => void
}

/** The opacity of parts while another one is selected. */
const FADED = 0.25
/** The opacity of the other lesions. */
const COMPANY = 0.55

/** The 3-D view of a lesion. It can be turned, and separate parts of the lesion can be removed. */
export function LesionPreview({
  cell, stack, instances, element, lesion, others, isSaved = false, onPartsChosen, onClose,
}: LesionPreviewProps) {
  const { t } = useTranslation('viewer')
  const [drawing, setDrawing] = useState<'solid' | 'flat' | 'failed'>('solid')
  const [showsSlice, setShowsSlice] = useState(true)
  const [showsAll, setShowsAll] = useState(isSaved)
  const corner = useCellCorner(element)
  const isFlat = drawing !== 'solid'
  const fail = (error: unknown) => {
    reportFailure(error)
    setDrawing('failed')
  }
  const { own, seen, found, views, arePartsShown, shapes, rings, haveRingsFailed, isBuilding } =
    useLesionShapes({ lesion, others, stack, showsAll, isFlat, findsParts: !isSaved, onFailure: fail })
  const { selected, note, select, choose } = usePartChoice(cell, lesion.id, { found, views }, onPartsChosen)
  const axes = useMemo(() => stackAxesOf(instances, stack.spacingMm), [instances, stack])

  const shownPlane = useShownPlane(axes, stack)
  const scene = useMemo(() => own && axes && {
    ...spaceOf(seen),
    plane: showsSlice && shownPlane ? planeCorners(seen, shownPlane) : undefined,
    shapes: (shapes ?? []).map((shape, index) => ({
      ...shape, opacity: shape.isOther ? COMPANY : arePartsShown && selected !== undefined && selected !== index ? FADED : 1,
    })),
  }, [own, axes, seen, showsSlice, shownPlane, shapes, arePartsShown, selected])

  const hasNoPicture = !scene || haveRingsFailed
  const trouble = hasNoPicture ? 'noData' : drawing === 'failed' ? 'webglFallback' : undefined
  useEffect(() => {
    if (trouble) reportUsage({ type: 'volumeMeasured', step: 'error', reason: 'preview_failed' })
  }, [trouble])

  const pick = (x: number, y: number, eye: Eye) => {
    if (!scene || !axes || !arePartsShown) return
    const projection = projectionOf(eye, axes)
    const [middleX, middleY] = seenAt(projection, scene.middle)
    select(surfaceAt(scene.shapes.map(({ surface }) => surface), projection, middleX + x * scene.reach, middleY + y * scene.reach))
  }

  const title = t('volumeMeasure.slice.preview.title')
  return (
    <div style={corner}>
      <Dialog title={title} closeLabel={t('volumeMeasure.close')} onClose={onClose} className={`${styles.preview} ${corner ? styles.inCell : ''}`}>
        <div className={styles.content}>
          <div className={styles.picture}>
            {scene && axes && !isFlat && (
              <TurningView key="solid" label={title} first={FIRST_EYE} turnedBy={turnedBy} onClick={pick}>
                {(eye) => <SolidView scene={scene} projection={projectionOf(eye, axes)} onFailure={fail} />}
              </TurningView>
            )}
            {scene && isFlat && (
              <TurningView key="flat" label={title} first={FIRST_TILT} turnedBy={tiltedBy}>
                {(tilt) => <LesionRings scene={scene} projection={tiltedProjection(tilt)} rings={rings ?? []} />}
              </TurningView>
            )}
            {hasNoPicture && <p>{t('volumeMeasure.slice.preview.noData')}</p>}
            {isBuilding && (
              <div className={styles.building}>
                <Spinner label={t('volumeMeasure.slice.preview.building')} />
                <span aria-hidden>{t('volumeMeasure.slice.preview.building')}</span>
              </div>
            )}
          </div>
          <p className={styles.quiet}>{t('volumeMeasure.slice.preview.help')}</p>
          {!isFlat && found && views.length > 0 && (
            <PartsList views={views} volumeOf={({ parts }) => volumeOfPartsCm3(found, parts, lesion.interpolates ?? true)} selected={selected} onSelect={select} onChoose={choose} />
          )}
          {!isFlat && found?.parts.length === 1 && <p>{t('volumeMeasure.parts.single')}</p>}
          {note && <p role="status">{note}</p>}
          {isCoarse(own?.slices ?? []) && <Notice tone="warning">{t('volumeMeasure.slice.preview.capped')}</Notice>}
          {trouble === 'webglFallback' && <Notice>{t('volumeMeasure.slice.preview.webglFallback')}</Notice>}
          <div className={styles.choices}>
            <Choice label={t('volumeMeasure.slice.preview.showPlane')} isOn={showsSlice} onChange={setShowsSlice} />
            {others.length > 0 && <Choice label={t('volumeMeasure.slice.preview.showAllLesions')} isOn={showsAll} onChange={setShowsAll} />}
            <Button aria-pressed={isFlat} onClick={() => setDrawing(isFlat ? 'solid' : 'flat')}>{t('volumeMeasure.slice.preview.simpleView')}</Button>
          </div>
          {/* The rating card would open beneath this dialog, so the dialog closes first. */}
          <FeatureRatingButton feature="volume_measure" onOpen={onClose} />
        </div>
      </Dialog>
    </div>
  )
}

function Choice({ label, isOn, onChange }: { readonly label: string; readonly isOn: boolean; readonly onChange: (isOn: boolean) => void }) {
  return (
    <label>
      <input type="checkbox" checked={isOn} onChange={({ target }) => onChange(target.checked)} />
      {label}
    </label>
  )
}
