/*
 * Starts the drawing of a volume on a canvas when it is mounted, and ends it when it is unmounted.
 * In between, the frame around the canvas is the source of input: mouse handling is attached to
 * it, and its size is passed on whenever it changes. What comes back is read from the shared scene
 * store, which supplies the current tool for the markup and tells when the loading text can go.
 */
import { useEffectEvent, useLayoutEffect, useRef, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { isMr } from '#shared/images/modality.ts'
import { isMrAngioSeries } from '#shared/studies/volume3d-eligibility.ts'
import { noteIssue } from '../../imaging/index.ts'
import { PatientLines, type VolumeViewProps } from '../../volume-window/index.ts'
import { changeSize } from '../scene/actions.ts'
import { showVolume } from '../scene/show-volume.ts'
import { volumeScene } from '../scene/volume-scene.ts'
import { Drawings } from './drawings.tsx'
import { followMouse } from './mouse.ts'
import styles from './volume3d-view.module.css'

export const VOLUME_VIEW_ID = 'volume3d-view'

export const isMrSession = ({ modality }: VolumeViewProps['session']): boolean => isMr(modality)

type VolumePictureProps = Pick<VolumeViewProps, 'session' | 'volume' | 'onFailed'> & Pick<Parameters<typeof showVolume>[0], 'area'> & {
  readonly isLight: boolean
  /** Elements that lie over the picture. */
  readonly children?: ReactNode
}

/** The picture of the volume, which can be turned and zoomed with the mouse. A page has only one at a time. */
export function VolumePicture({ session, volume, onFailed, area, isLight, children }: VolumePictureProps) {
  const { t } = useTranslation('viewer')
  const frame = useRef<HTMLDivElement>(null)
  const canvas = useRef<HTMLCanvasElement>(null)
  // As an effect event this can read the props without being a dependency of the effect below.
  // That effect runs once per mount, so a later change of volume, area or isLight does not restart
  // the picture. A parent that wants another volume drawn has to mount the component anew, for
  // example with another key.
  const show = useEffectEvent((on: HTMLCanvasElement) => {
    const isMr = isMrSession(session)
    return showVolume({
      volume,
      canvas: on,
      area,
      isMr,
      isAngio: isMr && isMrAngioSeries(session.instances),
      isLight,
      onFailed(error) {
        console.error('The volume could not be drawn:', error)
        noteIssue('viewport_render_crashed', { seriesUID: session.seriesInstanceUID })
        onFailed(error)
      },
    })
  })
  // React fills both refs before layout effects run, so neither can be null here. The clean-up
  // stops the sources of input first, the size observer and then the mouse, and ends the picture
  // last, so that neither reports to a picture that has already ended.
  useLayoutEffect(() => {
    const end = show(canvas.current!)
    const element = frame.current!
    const unfollow = followMouse(element)
    const takeSize = () => changeSize({ width: element.clientWidth, height: element.clientHeight })
    // The observer tells a minimised window nothing until it is back, and nothing would be drawn before.
    takeSize()
    const observer = new ResizeObserver(takeSize)
    observer.observe(element)
    return () => {
      observer.disconnect()
      unfollow()
      end()
    }
  }, [])
  const tool = useStore(volumeScene, ({ scene }) => scene?.tool)
  // Without a scene this is false as well, so the loading text also covers the time before the
  // scene exists.
  const isShown = useStore(volumeScene, ({ scene }) => scene?.isShown === true)
  return (
    <div ref={frame} id={VOLUME_VIEW_ID} data-tool={tool} className={`${styles.view} dark`} onContextMenu={(event) => event.preventDefault()}>
      <div className={`${styles.image} viewport-element mpr-cs-element`}>
        <canvas ref={canvas} />
        <Drawings />
      </div>
      <PatientLines />
      {children}
      {!isShown && <p role="status" className={styles.preparing}>{t('mpr.loadingVolume')}</p>}
    </div>
  )
}
