/** Plays the slices of one cell as a clip. This holds its rate, and whether it plays. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import { reportUsage } from '../../analytics/index.ts'
import { advanceCine, createCinePlayer, type CineStack } from './cine-player.ts'
import { CINE_FPS_DEFAULT, clampCineFps } from './cine-rate.ts'

type CineState = {
  readonly fps: number
  readonly loop: boolean
  readonly playing: boolean
  /** Whether playback has ended because an image could not be shown. */
  readonly failed: boolean
}

export type Cine = {
  readonly state: StoreApi<CineState>
  play(): void
  stop(): void
  toggle(): void
  toggleLoop(): void
  changeRate(by: number): void
  /** The rate that the images on screen ask for; one that the user chose before wins. */
  suggestRate(fps: number): void
}

/** The rate that the user has chosen with the buttons. It holds for all series until the page closes. */
let chosenFps: number | undefined

export function createCine(stack: CineStack): Cine {
  const state = createStore<CineState>(() => ({ fps: chosenFps ?? CINE_FPS_DEFAULT, loop: true, playing: false, failed: false }))

  const player = createCinePlayer(stack, (failure) => {
    if (failure !== undefined) console.error('Cine playback stopped:', failure)
    state.setState({ playing: false, failed: failure !== undefined })
  })

  const play = () => {
    const { index, total } = stack.position()
    const { fps, loop } = state.getState()
    if (advanceCine(index, total, loop).stop) return
    state.setState({ playing: true, failed: false })
    player.start(fps, loop)
    reportUsage({ type: 'featureUsed', feature: 'cine' })
    reportUsage({ type: 'featureResult', feature: 'cine', result: 'ok', fps })
  }
  const stop = () => {
    if (!state.getState().playing) return
    player.stop()
    state.setState({ playing: false, failed: false })
  }

  return {
    state,
    play,
    stop,
    toggle: () => (state.getState().playing ? stop() : play()),
    toggleLoop() {
      const loop = !state.getState().loop
      state.setState({ loop })
      player.setLoop(loop)
    },
    changeRate(by) {
      const { fps, loop, playing } = state.getState()
      chosenFps = clampCineFps(fps + by)
      state.setState({ fps: chosenFps })
      if (playing) player.start(chosenFps, loop)
    },
    suggestRate(fps) {
      if (!chosenFps && fps !== state.getState().fps) state.setState({ fps })
    },
  }
}
