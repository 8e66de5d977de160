import { useEffect, useRef, useState } from 'react'
import { reportUsage } from '../../analytics/index.ts'
import type { LoadedVideo } from './load-video.ts'

export type VideoPlayer = ReturnType<typeof useVideoPlayer>

/** Plays a video in the element that gets the `element` and the `events`. Nothing works before its phase is 'ready'. */
export function useVideoPlayer(loaded: LoadedVideo | undefined) {
  const element = useRef<HTMLVideoElement>(null)
  const [ownPhase, setPhase] = useState<'loading' | 'ready' | 'unsupported' | 'error'>('loading')
  const [isPlaying, setIsPlaying] = useState(false)
  const [isMuted, setIsMuted] = useState(false)
  const [hasSound, setHasSound] = useState(false)
  const [time, setTime] = useState(0)
  const [duration, setDuration] = useState(0)

  const phase = loaded?.isRefused ? 'unsupported' : ownPhase
  const isReady = phase === 'ready'

  // Makes the decoder release the video at once, and not only when the browser clears the element away.
  useEffect(() => {
    const video = element.current
    return () => {
      video?.pause()
      video?.removeAttribute('src')
      video?.load()
    }
  }, [])

  const refuse = () => {
    setPhase('unsupported')
    reportUsage({ type: 'featureResult', feature: 'video', result: 'unsupported_codec' })
  }
  const readMetadata = () => {
    const video: (HTMLVideoElement & { readonly audioTracks?: { readonly length: number } }) | null = element.current
    const length = video?.duration ?? 0
    setDuration(Number.isFinite(length) ? length : 0)
    // Most browsers keep to themselves whether a video has sound.
    setHasSound(video?.audioTracks?.length !== 0)
  }
  const events = {
    onLoadedData() {
      // If the browser cannot decode the pictures of a video, it would play the sound alone.
      if (!element.current?.videoWidth) return refuse()
      setPhase('ready')
      reportUsage({ type: 'featureUsed', feature: 'video' })
      reportUsage({ type: 'featureResult', feature: 'video', result: 'ok' })
    },
    onLoadedMetadata: readMetadata,
    onDurationChange: readMetadata,
    onTimeUpdate: () => setTime(element.current?.currentTime ?? 0),
    onPlay: () => setIsPlaying(true),
    onPause: () => setIsPlaying(false),
    onError() {
      if (element.current?.error?.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED && !loaded?.isKnownCodec) refuse()
      else setPhase('error')
    },
  }

  const seekTo = (seconds: number) => {
    const video = element.current
    if (!video || !isReady || !duration) return
    const target = Math.min(duration, Math.max(0, seconds))
    video.currentTime = target
    setTime(target)
  }

  return {
    element, events, phase, isReady, isPlaying, isMuted, hasSound, time, duration, seekTo,
    seekBy: (seconds: number) => seekTo((element.current?.currentTime ?? 0) + seconds),
    togglePlaying() {
      const video = element.current
      if (!video || !isReady) return
      if (video.paused) video.play().catch((error: Error) => error.name !== 'AbortError' && setPhase('error'))
      else video.pause()
    },
    toggleMuted() {
      const video = element.current
      if (!video || !isReady || !hasSound) return
      video.muted = !video.muted
      setIsMuted(video.muted)
    },
  }
}
