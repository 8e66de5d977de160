import { useTranslation } from 'react-i18next'
import { useKeys } from '../../ui/index.ts'
import { PaneMessage } from '../pane/pane-message.tsx'
import type { PaneProps } from '../pane/pane-props.ts'
import { useObject } from '../pane/use-object.ts'
import { loadVideo, releaseVideo } from './load-video.ts'
import { useVideoPlayer } from './use-video-player.ts'
import { SEEK_STEP_SECONDS, VideoControls } from './video-controls.tsx'
import styles from './video-pane.module.css'
import { videoCodecName } from './video-texts.ts'

const ERRORS = {
  notVideo: 'video.notVideo',
  tooLarge: 'video.tooLarge',
  readFailed: 'video.loadError',
  pathDenied: 'video.pathDenied',
  sourceChanged: 'scan.fileChanged',
} as const

/** Shows a video and plays its sound. */
export default function VideoPane({ file, isActive }: PaneProps) {
  const { t } = useTranslation()
  const opened = useObject(file, loadVideo, { release: releaseVideo })
  const loaded = opened?.ok ? opened : undefined
  const player = useVideoPlayer(loaded)
  const { element, events, phase, isReady, seekBy, togglePlaying, toggleMuted } = player
  const actions = {
    play: togglePlaying,
    back: () => seekBy(-SEEK_STEP_SECONDS),
    forward: () => seekBy(SEEK_STEP_SECONDS),
    mute: toggleMuted,
  }
  useKeys('video', actions, isActive)

  return (
    <div className={`dark ${styles.pane}`}>
      <div className={styles.picture}>
        <video
          ref={element}
          src={loaded && !loaded.isRefused ? loaded.address : undefined}
          className={isReady ? undefined : styles.hidden}
          playsInline
          preload="auto"
          tabIndex={-1}
          data-takes-keys
          {...events}
        />
        {opened && !opened.ok && <PaneMessage isError>{t(ERRORS[opened.error])}</PaneMessage>}
        {phase === 'error' && <PaneMessage isError>{t('video.playbackError')}</PaneMessage>}
        {phase === 'unsupported' && (
          <PaneMessage isError>{loaded?.codec === 'hevc' ? t('video.unsupportedHevc') : t('video.unsupportedCodec', { codec: videoCodecName(loaded?.codec ?? 'h264') })}</PaneMessage>
        )}
        {phase === 'loading' && opened?.ok !== false && <PaneMessage>{t('video.loading')}</PaneMessage>}
      </div>
      <VideoControls player={player} />
    </div>
  )
}
