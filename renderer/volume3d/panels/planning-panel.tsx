/*
 * Lets the user move, hide and tilt three planes through an MR volume, switch to the cloud look
 * and reach the saved lesions. `PlanningPanel` joins two stores, the open state of the panel and
 * the scene, to decide whether anything is drawn, and its effect prepares the scene for the panel
 * or puts it back. The parts below read the scene and write to it through `changeScene`, so planes
 * and sliders follow the same values. Sliders change the scene in `onChange` but report usage in
 * `onCommit`, or one drag would count many times.
 */
import { RotateCcw } from 'lucide-react'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { reportUsage, type UsedFeature } from '../../analytics/index.ts'
import { Button, formatNumber, Slider, tooltip, withEveryTooltip } from '../../ui/index.ts'
import type { VolumeViewProps } from '../../volume-window/index.ts'
import {
  MOST_TILT_DEG, PLANE_ORDER, planesThroughMiddle, rangeOf, tilted, TILT_AXES, withPosition, type PlaneId, type ThreePlanes,
} from '../scene/three-planes.ts'
import { useSceneSettings, type SceneSettings } from '../scene/use-scene-settings.ts'
import { changeScene, volumeScene, type VolumeScene } from '../scene/volume-scene.ts'
import { EyeToggle } from './eye-toggle.tsx'
import { LesionList } from './saved-lesion-list.tsx'
import { planningPanel } from './planning-panel-state.ts'
import styles from './planning-panel.module.css'

const LABELS = { axial: 'mpr3d.tools.threePlanesAxial', coronal: 'mpr3d.tools.threePlanesCoronal', sagittal: 'mpr3d.tools.threePlanesSagittal' } as const
const TILT_LABELS = { x: 'mpr3d.planning.tiltX', y: 'mpr3d.planning.tiltY', z: 'mpr3d.planning.tiltZ' } as const

const count = (feature: UsedFeature) => reportUsage({ type: 'featureUsed', feature })

/**
 * Takes only the axes that change, so a slider passes `{ x: 10 }` and the reset button passes all
 * three as 0.
 */
const tilt = (change: Partial<ThreePlanes['tilt']>) => changeScene(({ planes, grid }) => ({ planes: tilted(planes, change, grid) }))

/**
 * `change` receives the planes with `isOn` already true, so a change that spreads its argument
 * also switches the planes on. It must return the complete planes, since the result replaces the
 * old ones.
 */
const changePlanes = (change: (planes: ThreePlanes, scene: VolumeScene) => ThreePlanes) =>
  changeScene((scene) => ({ planes: change({ ...scene.planes, isOn: true }, scene) }))

/** Settings of the three images that can be laid through an MR volume, and the list of its saved lesions. */
export function PlanningPanel({ session }: Pick<VolumeViewProps, 'session'>) {
  const { isOpen } = useStore(planningPanel)
  // False without a scene, for a volume that is not MR, and while a new volume of the series is
  // not yet on screen, because `continuedScene` sets `isShown` back to false. The panel then
  // disappears and returns with the volume.
  const isShown = useStore(volumeScene, ({ scene }) => scene?.isMr === true && scene.isShown)
  // Runs when the panel opens or closes and when the volume appears or goes. With the panel
  // closed, the planes return to the middle and the look to 'head', or the cloud would stay on
  // after its switch had gone.
  useEffect(() => {
    if (!isShown) return
    if (!isOpen) return changeScene(({ grid, mr }) => ({ planes: planesThroughMiddle(grid), mr: { ...mr, appearance: 'head' } }))
    count('mr3d_planning_panel')
    // Returning the planes unchanged still has an effect: `changePlanes` has set `isOn`, so
    // opening the panel shows the planes.
    changePlanes((planes) => planes)
  }, [isOpen, isShown])
  return isOpen && isShown && <OpenPanel session={session} />
}

function OpenPanel({ session }: Pick<VolumeViewProps, 'session'>) {
  const { t } = useTranslation('viewer')
  const scene = useSceneSettings()
  if (!scene) return null
  // The cloud look hides the controls of the slices but not its own switch, which is the way back.
  const isCloud = scene.mr.appearance === 'cloud'
  return (
    <aside aria-label={t('mpr3d.planning.title')} className={styles.panel}>
      <h2>{t('mpr3d.planning.title')}</h2>
      <section aria-label={t(isCloud ? 'mpr3d.appearance.cloud' : 'mpr3d.planning.slices')} className={styles.section}>
        {!isCloud && <Slices scene={scene} />}
        {!scene.isAngio && <CloudSwitch scene={scene} />}
      </section>
      <LesionList session={session} />
    </aside>
  )
}

function Slices({ scene: { planes } }: { readonly scene: SceneSettings }) {
  const { t } = useTranslation('viewer')
  return (
    <>
      <h3>{t('mpr3d.planning.slices')}</h3>
      <p className={styles.help}>{t('mpr3d.planning.slicesHelp')}</p>
      {PLANE_ORDER.map((id) => (
        <PlaneRow key={id} id={id} />
      ))}
      <h3>{t('mpr3d.planning.tilt')}</h3>
      <p className={styles.help}>{t('mpr3d.planning.tiltHelp')}</p>
      <Button variant="quiet" icon={<RotateCcw />} onClick={() => tilt({ x: 0, y: 0, z: 0 })} {...tooltip(t('mpr3d.planning.tiltReset'))} {...withEveryTooltip}>
        {t('mpr3d.planning.tiltReset')}
      </Button>
      {TILT_AXES.map((axis) => (
        <Slider
          key={axis} label={t(TILT_LABELS[axis])} caption={t(TILT_LABELS[axis])} text={`${planes.tilt[axis]}°`}
          min={-MOST_TILT_DEG} max={MOST_TILT_DEG} value={planes.tilt[axis]}
          onChange={(degrees) => tilt({ [axis]: degrees })}
          onCommit={() => count('mr3d_tilt')}
        />
      ))}
      <label className={styles.switch} {...tooltip(t('mpr3d.planning.showHead'))} {...withEveryTooltip}>
        <input
          type="checkbox" role="switch" checked={planes.showVolume}
          onChange={({ target }) => changePlanes((now) => ({ ...now, showVolume: target.checked }))}
        />
        {t('mpr3d.planning.showHead')}
      </label>
    </>
  )
}

function PlaneRow({ id }: { readonly id: PlaneId }) {
  const { t } = useTranslation('viewer')
  const scene = useSceneSettings()
  if (!scene) return null
  const { planes, grid } = scene
  const isVisible = planes.visible[id]
  // The ends of the slider are worked out on each render from the current planes and grid, as both
  // can change while the row is shown.
  const { min, max } = rangeOf(id, planes, grid)
  const name = t(LABELS[id])
  // A plane through a series with a tilted gantry lies askew in the patient, where it has no one position.
  const text = grid.lean ? undefined : `${formatNumber(planes.position[id], { decimals: 1, isCount: true })} mm`
  // The slider moves by the smallest spacing of the grid, whichever plane it belongs to: with 0.5,
  // 0.5 and 3 the step is 0.5. Hiding a plane disables its slider but keeps its position.
  return (
    <div className={styles.row}>
      <EyeToggle
        isOn={isVisible} label={name}
        onToggle={(isOn) => {
          count('mr3d_planes')
          // `visible` is copied too, or the other planes would lose their setting.
          changePlanes((now) => ({ ...now, visible: { ...now.visible, [id]: isOn } }))
        }}
      />
      <Slider
        label={name} caption={name} text={text} disabled={!isVisible}
        min={min} max={max} step={Math.min(...grid.spacing)} value={planes.position[id]}
        onChange={(position) => changePlanes((now) => withPosition(now, id, position, grid))}
        onCommit={() => count('mr3d_planes')}
      />
    </div>
  )
}

function CloudSwitch({ scene: { mr } }: { readonly scene: SceneSettings }) {
  const { t } = useTranslation('viewer')
  const isOn = mr.appearance === 'cloud'
  // The cloud can be switched on only in the surface projection. If the projection changes while
  // it is on, the switch stays usable, so that it can still be switched off.
  const isAvailable = mr.projection === 'vr'
  const toggle = () => {
    // `isOn` is the state before the click, so only switching on is counted.
    if (!isOn) count('mr3d_cloud')
    changeScene((scene) => ({ mr: { ...scene.mr, appearance: isOn ? 'head' : 'cloud' } }))
  }
  return (
    <label className={styles.switch} {...tooltip(t(isAvailable ? 'mpr3d.appearance.cloudTitle' : 'mpr3d.appearance.cloudNeedsSurface'))}>
      <input type="checkbox" role="switch" checked={isOn} disabled={!isAvailable && !isOn} onChange={toggle} />
      {t('mpr3d.appearance.cloud')}
    </label>
  )
}
