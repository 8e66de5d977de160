/** Texts over the picture that say what the chosen tool is about to do. */
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { ProgressBar } from '../../ui/index.ts'
import { inPicture } from '../../volume-window/index.ts'
import { useSceneSettings } from '../scene/use-scene-settings.ts'
import type { VolumeScene } from '../scene/volume-scene.ts'
import { lasso } from './lasso.ts'
import styles from './volume3d-overlay.module.css'

export function ModeTexts() {
  const { t } = useTranslation('viewer')
  const scene = useSceneSettings()
  if (!scene?.isShown) return null
  const { tool, cutPlane, cutting } = scene
  return (
    <>
      {tool === 'scalpel' && <div className={`${styles.frame} ${cutPlane.isCutting ? styles.blue : styles.amber}`} />}
      <div className={styles.modes}>
        <span {...inPicture}>{t('mpr3d.label')}</span>
        {tool === 'scalpel' && (
          <span className={cutPlane.isCutting ? styles.blue : styles.amber}>{t(cutPlane.isCutting ? 'mpr3d.scalpel.modeCut' : 'mpr3d.scalpel.modePreview')}</span>
        )}
        {tool === 'scissors' && cutting === null && <span className={styles.rose}>{t('mpr3d.scissors.modeReady')}</span>}
        {cutting !== null && <Cutting share={cutting} />}
      </div>
      {tool === 'scalpel' && <PlaneHint cutPlane={cutPlane} isPaused={scene.isCropOn} />}
      {tool === 'scissors' && cutting === null && <LassoHint />}
    </>
  )
}

function Cutting({ share }: { readonly share: number }) {
  const { t } = useTranslation('viewer')
  const percent = Math.round(Math.min(1, Math.max(0, share)) * 100)
  return (
    <div className={styles.cutting}>
      <span>
        {t('mpr3d.scissors.applyingShort')} <output>{percent}%</output>
      </span>
      <ProgressBar label={t('mpr3d.scissors.applyingProgress', { percent })} value={share} />
    </div>
  )
}

type PlaneHintProps = Pick<VolumeScene, 'cutPlane'> & {
  /** True while the crop box is on. The toolbar says the same, but often has no room for it. */
  readonly isPaused: boolean
}

function PlaneHint({ cutPlane: { axis, isCutting }, isPaused }: PlaneHintProps) {
  const { t } = useTranslation('viewer')
  const names = { axis, label: t(`mpr3d.views.${axis}`) }
  return (
    <p role="status" className={styles.hint}>
      <b aria-hidden>{axis}</b>
      {isPaused ? t('mpr3d.tools.cropScalpelPaused') : t(isCutting ? 'mpr3d.scalpel.viewportCut' : 'mpr3d.scalpel.viewportPreview', names)}
    </p>
  )
}

function LassoHint() {
  const { t } = useTranslation('viewer')
  const isDrawing = useStore(lasso, ({ length }) => length > 0)
  return (
    <p role="status" className={styles.hint}>
      <b aria-hidden>N</b>
      {t(isDrawing ? 'mpr3d.scissors.drawing' : 'mpr3d.scissors.idle')}
    </p>
  )
}
