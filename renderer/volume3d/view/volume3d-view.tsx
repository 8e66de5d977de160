import { useEffectEvent, useLayoutEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { isMrAngioSeries } from '#shared/geometry/volume3d-eligibility.ts'
import { noteIssue } from '../../imaging/index.ts'
import { DrawingTextPrompt, useHistoryKeys } from '../../tools/index.ts'
import { ProgressBar } from '../../ui/index.ts'
import type { VolumeViewProps } from '../../volume-window/index.ts'
import { followArrows } from '../engine/arrows.ts'
import { changeSize } from '../scene/actions.ts'
import { preparation, showVolume } from '../scene/show-volume.ts'
import { volumeScene } from '../scene/volume-scene.ts'
import { ARROW_VIEW_ID } from './arrow-mouse.ts'
import { CutTools } from './cut-tools.tsx'
import { Drawings } from './drawings.tsx'
import { ModeTexts } from './mode-texts.tsx'
import { followMouse } from './mouse.ts'
import { Rating } from './rating.tsx'
import styles from './volume3d-view.module.css'

export const VOLUME_VIEW_ID = 'volume3d-view'

/** The volume in the round. */
export function Volume3dView({ session, volume, onFailed, isLight }: VolumeViewProps & { readonly isLight: boolean }) {
  const isMr = session.modality.trim().toUpperCase() === 'MR'
  const frame = useRef<HTMLDivElement>(null)
  const canvas = useRef<HTMLCanvasElement>(null)
  const show = useEffectEvent((on: HTMLCanvasElement) => {
    return showVolume({
      volume,
      canvas: on,
      isMr,
      isAngio: isMr && isMrAngioSeries(session.instances),
      isLight,
      onFailed(error) {
        console.error('The volume could not be drawn:', error)
        noteIssue('viewport_render_crashed', { seriesUID: session.seriesInstanceUID })
        onFailed()
      },
    })
  })
  useLayoutEffect(() => {
    const end = show(canvas.current!)
    const element = frame.current!
    const unfollow = followMouse(element)
    const endArrows = followArrows(volume.volumeId)
    const observer = new ResizeObserver(() => changeSize({ width: element.clientWidth, height: element.clientHeight }))
    observer.observe(element)
    return () => {
      observer.disconnect()
      unfollow()
      endArrows()
      end()
    }
  }, [volume.volumeId])
  const tool = useStore(volumeScene, ({ scene }) => scene?.tool)
  useHistoryKeys()
  const isShown = useStore(volumeScene, ({ scene }) => scene?.isShown === true)
  return (
    <div ref={frame} id={VOLUME_VIEW_ID} data-tool={tool} className={`${styles.view} dark`} onContextMenu={(event) => event.preventDefault()}>
      <div className={`${styles.image} viewport-element`}>
        <canvas ref={canvas} />
        <Drawings />
      </div>
      <CutTools />
      <ModeTexts />
      <DrawingTextPrompt viewportId={ARROW_VIEW_ID} isActive />
      {isShown ? <Rating isMr={isMr} /> : <Preparing />}
    </div>
  )
}

function Preparing() {
  const { t } = useTranslation('viewer')
  const share = useStore(preparation, (state) => state.share)
  return (
    <div role="status" className={styles.preparing}>
      {t('mpr.loadingVolume')}
      <ProgressBar label={t('mpr.loadingVolume')} value={share} />
    </div>
  )
}
