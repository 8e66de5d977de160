import { Pause, Play, Volume2, VolumeX } from 'lucide-react'
import { useEffect, useRef, useState, type KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import type { VideoCodec } from '#shared/dicom/object-records.ts'
import type { ListedObject } from '#shared/images/listed-object.ts'
import { reportUsage } from '../../analytics/index.ts'
import { IconButton, KEYS, pressLabel, Slider, useKeys } from '../../ui/index.ts'
import { keepKeysOn } from '../../viewer/index.ts'
import { PaneMessage } from '../pane/pane-message.tsx'
import type { PaneProps } from '../pane/pane-props.ts'
import { useObject } from '../pane/use-object.ts'
import styles from './video-pane.module.css'
import { formatVideoTime, videoCodecName } from './video-texts.ts'

const ERRORS = {
  notVideo: 'video.notVideo',
  tooLarge: 'video.tooLarge',
  readFailed: 'video.loadError',
  pathDenied: 'video.pathDenied',
  sourceChanged: 'scan.fileChanged',
} as const

const SEEK_STEP_SECONDS = 5

/** What most recorders write. */
const USUAL_TYPES: Readonly<Record<VideoCodec, string>> = {
  mpeg2: 'video/mpeg',
  h264: 'video/mp4; codecs="avc1.640029"',
  hevc: 'video/mp4; codecs="hvc1.1.6.L123.B0"',
}

type LoadedVideo = {
  readonly ok: true
  readonly address: string
  readonly codec: VideoCodec
  /** The browser does not know this kind of file at all. */
  readonly isRefused: boolean
  /** What it cannot play of a codec that it knows is damaged. */
  readonly isKnownCodec: boolean
}

/** The browser keeps the bytes; the page only has their address. */
async function load(filePath: string, listed: ListedObject) {
  const reply = await vexa.readEncapsulatedVideo(filePath, listed)
  if (!reply.ok) return reply
  const { bytes, mimeHint, codec } = reply
  const address = URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>], { type: mimeHint }))
  const canPlay = (type: string) => document.createElement('video').canPlayType(type) !== ''
  return { ok: true, address, codec, isRefused: !canPlay(mimeHint), isKnownCodec: canPlay(USUAL_TYPES[codec]) } satisfies LoadedVideo
}
const release = ({ address }: LoadedVideo) => URL.revokeObjectURL(address)

/** A video with its sound. */
export default function VideoPane({ file, isActive }: PaneProps) {
  const { t } = useTranslation()
  const { t: tKeys } = useTranslation('viewer')
  const opened = useObject(file, load, { release })
  const element = useRef<HTMLVideoElement>(null)
  const [phase, setPhase] = useState<'loading' | 'ready' | 'unsupported' | 'error'>('loading')
  const [playing, setPlaying] = useState(false)
  const [muted, setMuted] = useState(false)
  const [time, setTime] = useState(0)
  const [duration, setDuration] = useState(0)

  const loaded = opened?.ok ? opened : undefined
  const shownPhase = loaded?.isRefused ? 'unsupported' : phase
  const isReady = shownPhase === 'ready'

  // The decoder lets go of the video at once, not whenever the element is cleared away.
  useEffect(() => {
    const video = element.current
    return () => {
      video?.pause()
      video?.removeAttribute('src')
      video?.load()
    }
  }, [])

  const seekTo = (seconds: number) => {
    const video = element.current
    if (!video || !isReady || !duration) return
    const place = Math.min(duration, Math.max(0, seconds))
    video.currentTime = place
    setTime(place)
  }
  const seekBy = (seconds: number) => seekTo((element.current?.currentTime ?? 0) + seconds)
  const actions = {
    play() {
      const video = element.current
      if (!video || !isReady) return
      if (video.paused) video.play().catch((error: Error) => error.name !== 'AbortError' && setPhase('error'))
      else video.pause()
    },
    back: () => seekBy(-SEEK_STEP_SECONDS),
    forward: () => seekBy(SEEK_STEP_SECONDS),
    mute() {
      const video = element.current
      if (!video || !isReady) return
      video.muted = !video.muted
      setMuted(video.muted)
    },
  }
  useKeys('video', actions, isActive)
  /** On the slider, too, the arrows take the steps of the pane. */
  const stepOnSlider = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -SEEK_STEP_SECONDS, ArrowRight: SEEK_STEP_SECONDS }[event.key]
    if (step === undefined) return
    event.preventDefault()
    event.stopPropagation()
    seekBy(step)
  }

  const refuse = () => {
    setPhase('unsupported')
    reportUsage({ type: 'featureResult', feature: 'video', result: 'unsupported_codec' })
  }
  const onError = () => {
    if (element.current?.error?.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED && !loaded?.isKnownCodec) refuse()
    else setPhase('error')
  }
  const onLoadedData = () => {
    // Of a film whose pictures it cannot decode, the browser would play the sound.
    if (!element.current?.videoWidth) return refuse()
    setPhase('ready')
    reportUsage({ type: 'featureUsed', feature: 'video' })
    reportUsage({ type: 'featureResult', feature: 'video', result: 'ok' })
  }
  const onDuration = () => {
    const length = element.current?.duration ?? 0
    setDuration(Number.isFinite(length) ? length : 0)
  }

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
          onClick={actions.play}
          onLoadedData={onLoadedData}
          onLoadedMetadata={onDuration}
          onDurationChange={onDuration}
          onTimeUpdate={() => setTime(element.current?.currentTime ?? 0)}
          onPlay={() => setPlaying(true)}
          onPause={() => setPlaying(false)}
          onError={onError}
        />
        {opened && !opened.ok && <PaneMessage isError>{t(ERRORS[opened.error])}</PaneMessage>}
        {shownPhase === 'error' && <PaneMessage isError>{t('video.playbackError')}</PaneMessage>}
        {shownPhase === 'unsupported' && (
          <PaneMessage isError>{loaded?.codec === 'hevc' ? t('video.unsupportedHevc') : t('video.unsupportedCodec', { codec: videoCodecName(loaded?.codec ?? 'h264') })}</PaneMessage>
        )}
        {shownPhase === 'loading' && opened?.ok !== false && <PaneMessage>{t('video.loading')}</PaneMessage>}
      </div>
      <div className={styles.controls} onMouseDown={(event) => keepKeysOn(element.current)(event)}>
        <IconButton
          label={t(playing ? 'video.pause' : 'video.play')}
          shortcut={pressLabel(KEYS.video.play.presses[0], tKeys)}
          icon={playing ? <Pause /> : <Play />}
          disabled={!isReady}
          onClick={actions.play}
        />
        <div className={styles.seek} onKeyDownCapture={stepOnSlider}>
          <Slider label={t('video.seek')} min={0} max={duration || 1} step={0.1} value={Math.min(time, duration)} disabled={!isReady || !duration} onChange={seekTo} />
        </div>
        <span className={styles.time}>{t('video.time', { current: formatVideoTime(time), duration: formatVideoTime(duration) })}</span>
        <IconButton
          label={t(muted ? 'video.unmute' : 'video.mute')}
          shortcut={pressLabel(KEYS.video.mute.presses[0], tKeys)}
          icon={muted ? <VolumeX /> : <Volume2 />}
          disabled={!isReady}
          onClick={actions.mute}
        />
      </div>
    </div>
  )
}
