import { useCallback, type CSSProperties, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { patientSides } from '#shared/geometry/body-planes.ts'
import { dropHalfDrawn, keepTextsUncovered, type Plane } from '../../imaging/index.ts'
import { DrawingTextPrompt } from '../../tools/index.ts'
import { endAll } from '../../ui/index.ts'
import { PatientSides } from '../../viewer/index.ts'
import { inPicture, nameInPicture, PatientLines, STYLE_OF_NAME_PLACE } from '../../volume-window/index.ts'
import { mprControls } from '../engine/controls.ts'
import { followPlaneMouse } from '../engine/plane-mouse.ts'
import { MPR_VIEWPORT_IDS, mprView } from '../engine/mpr-view.ts'
import { PLANE_COLOURS } from '../planes/plane-colours.ts'
import { areaOf, mprArrangement, type GridArea } from './layouts.ts'
import styles from './mpr-viewport.module.css'

function activate(plane: Plane): void {
  const { active } = mprArrangement.getState()
  // The toolkit takes no press in another plane while a drawing is unfinished here.
  if (active !== plane) dropHalfDrawn(MPR_VIEWPORT_IDS[active])
  mprArrangement.setState({ active: plane })
}

type MprViewportProps = NameProps & { readonly cell: GridArea; readonly children?: ReactNode }

/** One of the planes, in its cell of the grid. */
export function MprViewport({ plane, phase, cell, children }: MprViewportProps) {
  const { t } = useTranslation('viewer')
  const { active, maximized } = useStore(mprArrangement)
  const followFrame = useCallback(
    (frame: HTMLElement) => endAll([followPlaneMouse(frame, plane), keepTextsUncovered(MPR_VIEWPORT_IDS[plane], frame)]),
    [plane],
  )
  return (
    <section
      ref={followFrame}
      data-plane={plane}
      aria-label={t(`mpr.planes.${plane}`)}
      aria-current={active === plane || undefined}
      className={styles.plane}
      style={{ gridArea: maximized ? undefined : areaOf(cell), '--plane': PLANE_COLOURS[plane] } as CSSProperties}
      hidden={maximized !== null && maximized !== plane}
      onFocus={() => activate(plane)}
      onContextMenu={(event) => event.preventDefault()}
    >
      <div
        data-view
        tabIndex={0}
        className={`${styles.image} mpr-cs-element`}
        // The toolkit prevents the default of the press, and with it the browser's focus.
        onPointerDownCapture={({ currentTarget }) => currentTarget.focus({ preventScroll: true })}
      />
      {children}
      <h2 className={styles.name} {...nameInPicture} data-on-image><Name plane={plane} phase={phase} /></h2>
      <div aria-hidden className={styles.nameInPicture}><span style={STYLE_OF_NAME_PLACE} data-on-image><Name plane={plane} phase={phase} /></span></div>
      <Sides plane={plane} />
      <PatientLines />
      <DrawingTextPrompt viewportId={MPR_VIEWPORT_IDS[plane]} isActive={active === plane} />
    </section>
  )
}

type NameProps = {
  readonly plane: Plane
  /** Tells the pictures apart that are saved of one heart at several times. */
  readonly phase: string | undefined
}

/** A thick slice shows other values than a thin one, so the name says what it is. */
function Name({ plane, phase }: NameProps) {
  const { t } = useTranslation('viewer')
  const { enabled, mode, thicknessMm } = useStore(mprControls, ({ slab }) => slab)
  return (
    <>
      {t(`mpr.planes.${plane}`)}
      {phase && <><br />{phase}</>}
      {enabled && <><br />{t(`mpr.slab.name.${mode}`, { mm: thicknessMm })}</>}
    </>
  )
}

/** A component of its own, for the sides may change with each movement. */
function Sides({ plane }: { readonly plane: Plane }) {
  const sides = useStore(mprView, useShallow(({ view }) => view && patientSides(view.cameras[plane])))
  return <PatientSides sides={sides} {...inPicture} data-on-image />
}
