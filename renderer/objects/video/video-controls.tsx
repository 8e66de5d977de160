import { Pause, Play, Volume2, VolumeX } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton, KEYS, pressLabel, Slider } from '../../ui/index.ts'
import type { VideoPlayer } from './use-video-player.ts'
import styles from './video-pane.module.css'
import { formatVideoTime } from './video-texts.ts'

export const SEEK_STEP_SECONDS = 5

/** The row below a video: play, position and sound. */
export function VideoControls({ player }: { readonly player: VideoPlayer }) {
  const { t } = useTranslation()
  const { t: tKeys } = useTranslation('viewer')
  const { isReady, isPlaying, isMuted, hasSound, time, duration, seekTo, seekBy, togglePlaying, toggleMuted } = player

  /** Makes the arrow keys move by the same steps on the slider as elsewhere in the pane. */
  const stepOnSlider = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -SEEK_STEP_SECONDS, ArrowRight: SEEK_STEP_SECONDS }[event.key]
    if (step === undefined) return
    event.preventDefault()
    event.stopPropagation()
    seekBy(step)
  }

  return (
    <div className={styles.controls}>
      <IconButton
        label={t(isPlaying ? 'video.pause' : 'video.play')}
        shortcut={pressLabel(KEYS.video.play.presses[0], tKeys)}
        icon={isPlaying ? <Pause /> : <Play />}
        pressed={isPlaying}
        disabled={!isReady}
        onClick={togglePlaying}
      />
      <div className={styles.seek} onKeyDownCapture={stepOnSlider}>
        <Slider label={t('video.seek')} min={0} max={duration || 1} step={0.1} value={Math.min(time, duration)} disabled={!isReady || !duration} onChange={seekTo} />
      </div>
      <span className={styles.time}>{t('video.time', { current: formatVideoTime(time), duration: formatVideoTime(duration) })}</span>
      {hasSound && (
        <IconButton
          label={t(isMuted ? 'video.unmute' : 'video.mute')}
          shortcut={pressLabel(KEYS.video.mute.presses[0], tKeys)}
          icon={isMuted ? <VolumeX /> : <Volume2 />}
          pressed={isMuted}
          disabled={!isReady}
          onClick={toggleMuted}
        />
      )}
    </div>
  )
}
