/** Texts over the picture that say what the chosen tool is about to do. */
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { Button, formatPercent, ProgressBar, useEscape } from '../../ui/index.ts'
import { nameInPicture } from '../../volume-window/index.ts'
import { whyNothingIsSeen } from '../scene/nothing-seen.ts'
import { refining } from '../scene/show-volume.ts'
import { useSceneSettings } from '../scene/use-scene-settings.ts'
import type { VolumeScene } from '../scene/volume-scene.ts'
import { lasso } from './lasso.ts'
import styles from './volume3d-overlay.module.css'

/** `hasTools` says whether the view has a window of its own, with tools and with sliders for what is seen. */
export function ModeTexts({ hasTools = false }: { readonly hasTools?: boolean }) {
  const { t } = useTranslation('viewer')
  const scene = useSceneSettings()
  if (!scene?.isShown) return null
  const { tool, cutPlane, cutting, cuts } = scene
  const remedy = whyNothingIsSeen(scene, hasTools)
  return (
    <>
      {tool === 'scalpel' && <div className={`${styles.frame} ${cutPlane.isCutting ? styles.blue : styles.amber}`} />}
      <div className={styles.modes}>
        <span {...nameInPicture}>{t('mpr3d.label')}</span>
        {tool === 'scalpel' && (
          <span className={cutPlane.isCutting ? styles.blue : styles.amber}>{t(cutPlane.isCutting ? 'mpr3d.scalpel.modeCut' : 'mpr3d.scalpel.modePreview')}</span>
        )}
        {tool === 'scissors' && cutting === null && <span className={styles.rose}>{t('mpr3d.scissors.modeReady')}</span>}
        {cutting !== null && <Cutting share={cutting} comesBack={cuts.length === 0} />}
        <Refining />
      </div>
      {remedy && <p role="status" className={`${styles.hint} ${styles.plain}`}>{t(`mpr3d.nothingSeen.${remedy}`)}</p>}
      {!remedy && tool === 'scalpel' && !scene.isCropOn && <PlaneHint cutPlane={cutPlane} />}
      {!remedy && tool === 'scissors' && <LassoHint scene={scene} />}
    </>
  )
}

function Cutting({ share, comesBack }: { readonly share: number; readonly comesBack: boolean }) {
  const { t } = useTranslation('viewer')
  if (comesBack) return <LongWork text={t('mpr3d.scissors.restoring')} share={share} />
  return <LongWork text={t('mpr3d.scissors.applyingShort')} label={t('mpr3d.scissors.applyingProgress', { percent: percentOf(share) })} share={share} />
}

const percentOf = (share: number) => Math.round(Math.min(1, Math.max(0, share)) * 100)

type LongWorkProps = { readonly text: string; readonly label?: string; readonly share: number; readonly children?: ReactNode }

function LongWork({ text, label = text, share, children }: LongWorkProps) {
  return (
    <div className={styles.work}>
      <span>
        {text} <output>{formatPercent(percentOf(share))}</output>
      </span>
      <ProgressBar label={label} value={share} />
      {children}
    </div>
  )
}

/** Without a graphics card, the finest picture takes long. Whoever saves or copies it sees how long. */
function Refining() {
  const { t } = useTranslation('viewer')
  const { share, giveUp } = useStore(refining, useShallow(({ share, giveUp }) => ({ giveUp, share: giveUp ? share : 0 })))
  useEscape(giveUp !== null, () => giveUp?.())
  if (!giveUp) return null
  return (
    <LongWork text={t('mpr3d.export.busy')} share={share}>
      <Button onClick={giveUp}>{t('mpr3d.export.cancel')}</Button>
    </LongWork>
  )
}

function PlaneHint({ cutPlane: { axis, isCutting } }: Pick<VolumeScene, 'cutPlane'>) {
  const { t } = useTranslation('viewer')
  const names = { axis, label: t(`mpr3d.views.${axis}`) }
  return (
    <p role="status" className={styles.hint}>
      <b aria-hidden>{axis}</b>
      {t(isCutting ? 'mpr3d.scalpel.viewportCut' : 'mpr3d.scalpel.viewportPreview', names)}
    </p>
  )
}

/** While the cut is made, only screen readers need the text: beside it stands a bar. */
function LassoHint({ scene: { cutting, cuts } }: { readonly scene: Pick<VolumeScene, 'cutting' | 'cuts'> }) {
  const { t } = useTranslation('viewer')
  const isDrawing = useStore(lasso, ({ length }) => length > 0)
  if (cutting !== null) {
    return (
      <p role="status" className={styles.spoken}>
        {cuts.length === 0 ? t('mpr3d.scissors.restoring') : t('mpr3d.scissors.applyingProgress', { percent: percentOf(cutting) })}
      </p>
    )
  }
  return (
    <p role="status" className={styles.hint}>
      <b aria-hidden>N</b>
      {t(isDrawing ? 'mpr3d.scissors.drawing' : 'mpr3d.scissors.idle')}
    </p>
  )
}
