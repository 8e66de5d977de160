/** Draws a scene: first quickly and coarse unless the graphics are fast, then ever finer as long as nothing changes. */
import type { Scene } from '../messages.ts'
import { hearMessages, STRETCH_MS } from '../painter-stretches.ts'
import type { Pass } from './scene-uniforms.ts'
import type { Painter } from './volume-painter.ts'

type Drawing = {
  readonly painter: Painter
  readonly scene: Scene
  /** The shortest side of a voxel. */
  readonly voxelMm: number
  /** False once something has changed, which ends the drawing. */
  readonly isCurrent: () => boolean
  readonly onPicture: (pass: Pass, isFinal: boolean) => void
  /** Hears how much of the finest picture is drawn. */
  readonly onShare: (share: number) => void
}

/** How long a picture may take while things move. It then still seems to follow the hand. */
const QUICK_MS = 120
const MOST_COARSE = 6
/** If quick pictures are coarser than this, one of half the size is drawn before the finest one, which will take long. */
const HALF_SIZE_FROM = 2.5
/** In voxels, from one sample to the next. With longer steps, thin bone has gaps and smooth surfaces have rings. */
const STEP = 0.7
/** A haze has no thin parts that a long step could miss, and it hides nothing, so each line of sight is followed to its end. */
const HAZE_STEPS = 3

/**
 * So many pixels of the screen, along each side, share one line of sight in a quick picture. Each picture corrects it
 * for the next.
 */
let coarseness = 4
/** How long it takes to draw one pixel. It falls slowly, so that a few cheap rows do not pass for all. */
let msPerPixel = 0.00005

/** Draws a pass in stretches. Answers false if something has changed meanwhile. */
async function drawPass({ painter, scene, isCurrent }: Drawing, pass: Pass, onShare = (_share: number) => {}): Promise<boolean> {
  for (let row = 0; row < pass.height; ) {
    const rows = Math.min(pass.height - row, Math.max(4, Math.round(STRETCH_MS / (msPerPixel * pass.width))))
    const began = performance.now()
    painter.drawRows(scene, pass, row, rows)
    // Rows beside the volume cost a graphics card next to nothing. Were the rest then drawn at one go, Windows would reset a card that takes 2 s.
    msPerPixel = Math.max(1e-7, msPerPixel * 0.9, (performance.now() - began) / (rows * pass.width))
    row += rows
    if (row >= pass.height) break
    onShare(row / pass.height)
    await hearMessages()
    if (!isCurrent()) return false
  }
  return true
}

/**
 * Drawn at one go: in stretches it would take up to three times as long, and a hand that never rests would not see it
 * at all.
 */
function drawQuickPass({ painter, scene }: Drawing, pass: Pass): void {
  const began = performance.now()
  painter.drawRows(scene, pass, 0, pass.height)
  const took = performance.now() - began
  coarseness = Math.min(MOST_COARSE, Math.max(1, coarseness * Math.sqrt(took / QUICK_MS) ** 0.7))
}

/** More passes take the grain out of a picture and the steps out of its edges. */
const passesFor = (quality: number) => Math.max(1, Math.round(1 + quality * 11))

export async function drawPicture(drawing: Drawing): Promise<void> {
  const { scene, voxelMm, onPicture, onShare } = drawing
  const { width, height } = scene
  const isHaze = scene.colouring.light === null && !scene.isMip
  const stepMm = voxelMm * STEP * (isHaze ? HAZE_STEPS : 1)
  // A graphics card draws a fine picture as soon as a quick one, so that wheel and zoom need not lower the quality.
  const isFast = !scene.isMoving && coarseness === 1 && width * height * msPerPixel < STRETCH_MS
  const quick: Pass = { width: Math.ceil(width / coarseness), height: Math.ceil(height / coarseness), index: 0, stepMm: Math.max(stepMm, voxelMm) }
  if (!isFast) {
    drawQuickPass(drawing, quick)
    onPicture(quick, false)
  }
  if (scene.isMoving) return
  if (coarseness > HALF_SIZE_FROM) {
    const half: Pass = { ...quick, width: Math.ceil(width / 2), height: Math.ceil(height / 2) }
    if (!(await drawPass(drawing, half))) return
    onPicture(half, false)
  }
  const passes = passesFor(scene.quality)
  for (let index = 0; index < passes; index++) {
    const fine: Pass = { width, height, index, stepMm }
    if (!(await drawPass(drawing, fine, (share) => onShare((index + share) / passes)))) return
    // The first pass is already finer than the picture on screen. Each later one changes little.
    const isLast = index === passes - 1
    if (index === 0 || index === 3 || isLast) onPicture(fine, isLast)
  }
}
