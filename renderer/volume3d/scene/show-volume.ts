/** Shows a volume on a canvas and sends every change of the scene to the thread that draws it. */
import { createStore } from 'zustand/vanilla'
import type { ViewCamera } from '#shared/geometry/view-camera.ts'
import type { Size } from '#shared/geometry/view-place.ts'
import { reportUsage, type ErrorArea } from '../../analytics/index.ts'
import type { SeriesVolume } from '../../imaging/index.ts'
import { followDisplayScale } from '../../ui/index.ts'
import type { Answers, Question, ToPainter } from '../../../workers/volume3d/messages.ts'
import { MPR_3D_DEFAULT_BONE_THRESHOLD_HU, startingBoneThreshold } from '../colourings/bone-colouring.ts'
import { continuedScene } from './continued-scene.ts'
import { startPainter, type Painter } from './painter-thread.ts'
import { changeScene, sceneNow, startingScene, toDraw, volumeScene, type VolumeKind, type VolumeScene } from './volume-scene.ts'

/**
 * The camera of the picture that is on screen. Marks over the picture are placed by it and not by the scene, which may
 * already be ahead.
 */
export const pictureOnScreen = createStore<{ readonly eye: ViewCamera | null; readonly isFinal: boolean }>(() => ({ eye: null, isFinal: false }))

/** How much of the finest picture is drawn, and while somebody waits for it, what ends the wait. */
export const refining = createStore<{ readonly share: number; readonly giveUp: (() => void) | null }>(() => ({ share: 0, giveUp: null }))

/** What the picture goes on showing while it is being saved, whatever becomes of the scene, until another volume takes the place of this one. */
let held: VolumeScene | null = null
export const isPictureHeld = (): boolean => held !== null

/**
 * Settles when the picture on screen is as fine as it gets, and at once if the view is hidden. If another volume takes the place of this one,
 * its picture is awaited. Answers false if the user did not want to wait.
 */
function finestPicture(): Promise<boolean> {
  return new Promise((resolve) => {
    const isSettled = () => pictureOnScreen.getState().isFinal || sceneNow()?.size.width === 0
    if (isSettled()) return resolve(true)
    const end = (isFine: boolean) => {
      unfollow()
      refining.setState({ giveUp: null })
      resolve(isFine)
    }
    const unfollow = pictureOnScreen.subscribe(() => isSettled() && end(true))
    refining.setState({ giveUp: () => end(false) })
  })
}

/**
 * Calls `take` when the picture on screen is as fine as it gets. That shows what the user saw when he asked for it, also if he has chosen
 * another view since. Answers undefined if he did not want to wait.
 */
export async function withFinestPicture<Taken>(take: () => Promise<Taken>): Promise<Taken | undefined> {
  // While a hand still turns the volume, its picture would never get fine.
  changeScene({ isMoving: false })
  const scene = sceneNow()
  held = scene?.isShown ? scene : null
  try {
    return (await finestPicture()) ? await take() : undefined
  } finally {
    held = null
    // Whatever has changed meanwhile is drawn now.
    volumeScene.setState({})
  }
}

type Shown = Omit<VolumeKind, 'grid'> & {
  readonly volume: SeriesVolume
  readonly canvas: HTMLCanvasElement
  /** The window that counts it when the graphics are lost. */
  readonly area: ErrorArea
  readonly onFailed: (error: unknown) => void
}

let painter: Painter | undefined
/** The scene of the last volume, from which the next one goes on. All volumes of a page belong to the same series. */
let left: VolumeScene | null = null
/** What the thread was asked and has not answered yet. */
const waiting = new Map<number, (answer: never) => void>()
let lastQuestion = 0

const pixels = ({ width, height }: Size): Size => ({ width: Math.round(width * devicePixelRatio), height: Math.round(height * devicePixelRatio) })

/** Answers the function that takes the volume off the screen. */
export function showVolume({ volume, canvas, area, isMr, isAngio, isLight, onFailed }: Shown): () => void {
  const context = canvas.getContext('2d', { alpha: false })!
  volumeScene.setState({ scene: left ? continuedScene(left, volume.grid) : startingScene({ grid: volume.grid, isMr, isAngio, isLight }) })
  let isReady = false
  let sent = ''
  let sentCuts: VolumeScene['cuts'] = []
  const draw = () => {
    const now = sceneNow()
    if (!now || !isReady) return
    const scene = held ? { ...held, size: now.size, quality: now.quality } : now
    if (scene.cuts !== sentCuts) {
      sentCuts = scene.cuts
      pictureOnScreen.setState({ isFinal: false })
      own.tell({ type: 'cuts', cuts: sentCuts })
    }
    if (scene.size.width === 0) return
    const next = { ...toDraw(scene), ...pixels(scene.size) }
    // Many changes of the scene make no difference to the picture. Those are not sent.
    const text = JSON.stringify(next)
    if (text === sent) return
    sent = text
    pictureOnScreen.setState({ isFinal: false })
    refining.setState({ share: 0 })
    own.tell({ type: 'scene', scene: next })
  }
  const own = startPainter({ ...volume, isMr, isAngio }, {
    ready({ range, highest, isHounsfield }) {
      isReady = true
      const isUntouched = sceneNow()?.boneThreshold === MPR_3D_DEFAULT_BONE_THRESHOLD_HU
      changeScene({ range, highest, isHounsfield, ...(isUntouched && { boneThreshold: startingBoneThreshold({ isHounsfield, highest }) }) })
    },
    picture({ picture, scene, isFinal: isFinest }) {
      const { eye } = scene
      // The picture may belong to a scene that has changed since. Then a newer one is still to come.
      const isFinal = isFinest && JSON.stringify(scene) === sent
      if (canvas.width !== picture.width) canvas.width = picture.width
      if (canvas.height !== picture.height) canvas.height = picture.height
      context.drawImage(picture, 0, 0)
      picture.close()
      pictureOnScreen.setState({ eye, isFinal })
      if (!sceneNow()?.isShown) changeScene({ isShown: true })
    },
    refining: ({ share }) => refining.setState({ share }),
    answer({ id, answer }) {
      waiting.get(id)?.(answer as never)
      waiting.delete(id)
    },
    marked: () => changeScene({ isMarking: false }),
    cutting: ({ share }) => changeScene({ cutting: share }),
    graphics({ areLost }) {
      changeScene({ areGraphicsLost: areLost })
      if (areLost) reportUsage({ type: 'appError', area, code: 'webgl_context_lost' })
    },
    failed: ({ error }) => onFailed(error),
  })
  painter = own
  // When the graphics process crashes, the picture on screen is lost with it and has to be drawn again.
  canvas.addEventListener('contextrestored', () => {
    sent = ''
    draw()
  })
  const ends = [volumeScene.subscribe(draw), followDisplayScale(draw), pictureOnScreen.subscribe(({ isFinal }) => void (canvas.ariaBusy = String(!isFinal)))]
  return () => {
    for (const end of ends) end()
    own.end()
    if (painter === own) painter = undefined
    left = sceneNow()
    // Its crop box would cut the next volume elsewhere.
    held = null
    volumeScene.setState({ scene: null })
    pictureOnScreen.setState({ eye: null, isFinal: false })
  }
}

/** For messages that change the picture: the one on screen no longer counts as final. */
export function tellPainter(message: ToPainter): void {
  pictureOnScreen.setState({ isFinal: false })
  painter?.tell(message)
}

export function askPainter<About extends Question['about']>(question: Extract<Question, { about: About }>): Promise<Answers[About]> {
  const id = ++lastQuestion
  return new Promise((resolve) => {
    waiting.set(id, resolve)
    painter?.tell({ type: 'ask', id, question })
  })
}
