/*
 * Shows the controls that tune the look of the volume and sends each change to the scene through
 * `changeScene`. An MR volume gets projection, intensity, colours and brightness, any other volume
 * a bone threshold, and both get the quality slider. Nothing here holds state: the values come in
 * with `scene`, so a slider moves on once the panel is drawn again with the changed settings.
 */
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { Segments, Slider, tooltip } from '../../ui/index.ts'
import { mostBoneThreshold, MPR_3D_BONE_THRESHOLD_MIN_HU } from '../colourings/bone-colouring.ts'
import {
  intensityFor, MR_3D_BRIGHTNESS_MAX, MR_3D_BRIGHTNESS_MIN, MR_3D_INTENSITY_MAX, MR_3D_INTENSITY_MIN, MR_3D_VESSEL_INTENSITY_MAX,
  MR_SURFACE_COLORS, MR_VESSEL_COLORS, type MrTuning, type Projection,
} from '../colourings/mr-colourings.ts'
import type { SceneSettings } from '../scene/use-scene-settings.ts'
import { changeScene } from '../scene/volume-scene.ts'
import styles from './panels.module.css'

/** Settings of how the volume is drawn. */
export function AdjustPanel({ scene }: { readonly scene: SceneSettings }) {
  const { t } = useTranslation('viewer')
  // The lower end of the bone slider is fixed, while the upper end is asked of `mostBoneThreshold`
  // for this scene, so it must not be replaced by a constant.
  const { isMr, boneThreshold, quality } = scene
  return (
    <section role="group" aria-label={t('mpr3d.sections.tuning')} className={styles.adjust}>
      <h2>{t('mpr3d.sections.tuning')}</h2>
      {isMr ? (
        <MrControls scene={scene} />
      ) : (
        <CompactSlider
          label={t('mpr3d.sliders.bone')} min={MPR_3D_BONE_THRESHOLD_MIN_HU} max={mostBoneThreshold(scene)} step={5}
          value={boneThreshold} onChange={(value) => changeScene({ boneThreshold: value })}
        />
      )}
      <CompactSlider
        label={t('mpr3d.sliders.quality')} min={0} max={100} step={5}
        value={quality} text={`${quality}%`} onChange={(value) => changeScene({ quality: value })}
      />
    </section>
  )
}

function MrControls({ scene: { mr, isAngio } }: { readonly scene: SceneSettings }) {
  const { t } = useTranslation('viewer')
  const { projection, intensity, brightness, appearance, color, vesselColor } = mr
  // Colours belong to the surface view only. There, an angiography offers vessel colours, and
  // another series offers surface colours while its appearance is 'head'; with 'cloud' it offers
  // none.
  const isMip = projection === 'mip'
  // `mr` is replaced as a whole, so the change is merged into the settings that the scene has at
  // that moment, not those of the last render. `tune({ brightness: 60 })` thus leaves intensity
  // and projection alone.
  const tune = (change: Partial<MrTuning>) => changeScene((scene) => ({ mr: { ...scene.mr, ...change } }))
  // In an angiography the intensity is set anew along with the projection, in the same change. In
  // other series `isAngio && …` is false, spreading it adds nothing, and the user's intensity
  // stays.
  const project = (next: Projection) => tune({ projection: next, ...(isAngio && { intensity: intensityFor(true, next) }) })
  return (
    <>
      <Segments
        label={t('mpr3d.projection.label')}
        options={[
          { id: 'vr', name: t('mpr3d.projection.surface'), hint: t('mpr3d.projection.surfaceTitle') },
          { id: 'mip', name: t('mpr3d.projection.mip'), hint: t('mpr3d.projection.mipTitle') },
        ]}
        value={projection}
        onChange={project}
      />
      <CompactSlider
        label={t('mpr3d.sliders.intensity')} hint={t('mpr3d.sliders.intensityTitle')}
        min={MR_3D_INTENSITY_MIN} max={isAngio ? MR_3D_VESSEL_INTENSITY_MAX : MR_3D_INTENSITY_MAX}
        value={intensity} onChange={(value) => tune({ intensity: value })}
      />
      {!isMip && isAngio && (
        <Choice label={t('mpr3d.color.label')}>
          <Segments
            label={t('mpr3d.color.label')}
            options={MR_VESSEL_COLORS.map((id) => ({ id, name: t(`mpr3d.vesselColor.${id}`) }))}
            value={vesselColor}
            onChange={(id) => tune({ vesselColor: id })}
          />
        </Choice>
      )}
      {!isMip && !isAngio && appearance === 'head' && (
        <Choice label={t('mpr3d.color.label')}>
          <Segments
            label={t('mpr3d.color.label')}
            options={MR_SURFACE_COLORS.map((id) => ({ id, name: t(`mpr3d.color.${id}`) }))}
            value={color}
            onChange={(id) => tune({ color: id })}
          />
        </Choice>
      )}
      <CompactSlider
        label={t('mpr3d.sliders.brightness')} hint={t(isMip ? 'mpr3d.sliders.mipBrightnessTitle' : 'mpr3d.sliders.brightnessTitle')}
        min={MR_3D_BRIGHTNESS_MIN} max={MR_3D_BRIGHTNESS_MAX}
        value={brightness} onChange={(value) => tune({ brightness: value })}
      />
    </>
  )
}

/**
 * The visible name is hidden from screen readers because the `Segments` inside carry the same
 * label, which would otherwise be read out twice.
 */
function Choice({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <div className={styles.choice}>
      <span aria-hidden>{label}</span>
      {children}
    </div>
  )
}

type CompactSliderProps = {
  readonly label: string
  readonly hint?: string
  readonly min: number
  readonly max: number
  readonly step?: number
  readonly value: number
  /**
   * Printed after the slider in place of the bare number, such as "70%" for a quality of 70.
   */
  readonly text?: string
  readonly onChange: (value: number) => void
}

/** A slider with its name and its value in one line. */
function CompactSlider({ label, hint, value, text = String(value), ...slider }: CompactSliderProps) {
  // `slider` holds what was not taken out by name: `min`, `max`, `step` and `onChange`. A new prop
  // for `Slider` gets through by itself, while `text` reaches only the output.
  return (
    <div className={styles.slider} {...(hint ? tooltip(hint) : {})}>
      <span>{label}</span>
      <Slider label={label} value={value} {...slider} />
      <output>{text}</output>
    </div>
  )
}
