/** The thread that draws the volume of a 3-D view, so that the page answers its user however long a picture takes. */
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { LesionSlice } from '../../lesions/body/body.ts'
import { smoothing } from '../../smooth-voxels.ts'
import type { Answers, Cut, FromPainter, Question, Scene, ToPainter } from '../messages.ts'
import { computeMrIntensityRange, computeMrMipWindow, MR_FALLBACK_RANGE } from '../mr-range.ts'
import { drawPicture } from '../painting/draw-picture.ts'
import { isHidden, pick } from '../painting/pick.ts'
import { createPainter, type Painter } from '../painting/volume-painter.ts'
import { writing } from '../painting/write-volume.ts'
import { hearMessages, inStretches } from '../painter-stretches.ts'
import { cutBlocks, cutting, maskOf, takesTissue } from '../voxels/cut.ts'
import { markLesions, type LesionMarks } from '../voxels/lesion-bodies.ts'
import { hasNegative, scaleSignal, turnOver, type VoxelStore } from '../voxels/voxel-store.ts'

const tell = (message: FromPainter, transfer: Transferable[] = []) => postMessage(message, { transfer })

type Start = Extract<ToPainter, { type: 'begin' }>

let isMr = false
let store: VoxelStore | undefined
let lesions: readonly (readonly LesionSlice[])[] = []
let marks: LesionMarks | undefined
let painter: Painter | undefined
/** False until the volume can be drawn for the first time. */
let isReady = false
let scene: Scene | undefined
/** Counts the changes after which the picture has to be drawn again. */
let change = 0
let wake = () => {}

const noteChange = () => {
  change++
  wake()
}

function startPainter(grid: VolumeGrid): Painter {
  const canvas = new OffscreenCanvas(1, 1)
  canvas.addEventListener('webglcontextlost', noteChange)
  return createPainter(canvas, grid)
}

async function prepare({ grid, voxels, isInverted, isAngio }: Start): Promise<void> {
  const dimensions = [grid.columns, grid.rows, grid.slices] as const
  // Hounsfield units mean the same tissue however they are shown.
  if (isMr && isInverted) turnOver(voxels)
  if (isMr) scaleSignal(voxels)
  // Smoothing takes the noise out, but also the thinnest vessels.
  if (isMr && !isAngio) await inStretches(smoothing(voxels, dimensions))
  const range = isMr ? { ...(computeMrIntensityRange(voxels, isAngio) ?? MR_FALLBACK_RANGE), ...computeMrMipWindow(voxels, dimensions) } : null
  store = { grid, voxels }
  await fillGraphics()
  isReady = true
  tell({ type: 'ready', range, highest: painter!.textures.highest(), isHounsfield: !isMr && hasNegative(voxels) })
  noteChange()
}

function draw(by: Painter, drawn: Scene): Promise<void> {
  const mine = change
  const isCutting = madeCuts !== wantedCuts
  return drawPicture({
    painter: by,
    // A finer picture would hold up the cut, after which it has to be drawn again.
    scene: isCutting ? { ...drawn, isMoving: true } : drawn,
    voxelMm: Math.min(...store!.grid.spacing),
    isCurrent: () => mine === change,
    onPicture(pass, isFinal) {
      if (by.isLost()) return noteChange()
      const picture = by.picture(drawn, pass)
      tell({ type: 'picture', picture, scene: drawn, isFinal: isFinal && !isCutting }, [picture])
    },
    onShare: (share) => tell({ type: 'refining', share }),
  })
}

/** Cuts and lesions change the volume one after the other. */
let jobs = Promise.resolve()
/** The freehand cuts that the volume should have, and those that it has. */
let wantedCuts: readonly Cut[] = []
let madeCuts = wantedCuts

const isBeginningOf = (cuts: readonly Cut[], others: readonly Cut[]) => JSON.stringify(others.slice(0, cuts.length)) === JSON.stringify(cuts)

const COPIED_AT_ONCE = 1_000_000

const enqueue = (job: () => Promise<unknown>) => {
  jobs = jobs.then(job).then(() => {}, fail)
}

/** If the user cuts once more, or takes back a cut, while this is at work, it gives up and the next call does it all. */
async function makeCuts(cuts: readonly Cut[]): Promise<void> {
  const isWanted = () => cuts === wantedCuts
  const tellShare = (share: number) => tell({ type: 'cutting', share })
  if (!store || !isWanted()) return
  tellShare(0)
  const { grid, voxels, removed: before } = store
  const isLonger = isBeginningOf(madeCuts, cuts)
  const removed = new Uint8Array(voxels.length)
  const kept = (isLonger && before) || new Uint8Array()
  const missing = isLonger ? cuts.slice(madeCuts.length) : cuts
  let count = 0
  const shares = function* () {
    // To copy all of a large volume at once would hold up the picture for a second.
    for (let at = 0; at < kept.length; at += COPIED_AT_ONCE) {
      removed.set(kept.subarray(at, at + COPIED_AT_ONCE), at)
      yield 0
    }
    let slice = 0
    for (const { outline, eye, width, height, grid: seen } of missing) {
      for (const each of cutting(removed, grid, maskOf(outline, width, height), eye, seen)) {
        count += each
        yield ++slice / grid.slices / missing.length
      }
    }
  }
  if (!(await inStretches(shares(), (share) => tellShare(share / 2), isWanted))) return
  const comesBack = before !== undefined && !isLonger
  if (count > 0 || comesBack) await showVoxels({ grid, voxels, ...(count > 0 && { removed }) }, (share) => tellShare(0.5 + share / 2))
  madeCuts = cuts
}

/** In a large volume it takes seconds to cut the voxels. Until then, whole blocks of them are left out of the picture. */
function showWantedCuts(): void {
  const waiting = isBeginningOf(madeCuts, wantedCuts) ? wantedCuts.slice(madeCuts.length) : []
  painter?.textures.hideBlocks(cutBlocks(store!.grid, waiting))
  noteChange()
}

function enqueueCuts(cuts: readonly Cut[]): void {
  wantedCuts = cuts
  enqueue(() => makeCuts(cuts).finally(() => {
    tell({ type: 'cutting', share: null })
    showWantedCuts()
  }))
  // A small volume has been cut by then.
  void hearMessages().then(() => madeCuts !== wantedCuts && showWantedCuts())
}

async function showVoxels(next: VoxelStore, tellShare?: (share: number) => void): Promise<void> {
  store = next
  await inStretches(writing(painter!.textures, next), tellShare)
  // Only in MR volumes can the faces of a cut show the image there.
  if (isMr) painter!.textures.writeRemoved(next.removed)
}

const RESTORE_PAUSE_MS = 400
/** How long the browser may take to start its graphics process again. */
const MOST_RESTORING_MS = 20_000

/** A crash shows first as some error of the graphics. One that comes back so often has another cause, such as too little room on the card. */
const MOST_FAULTS = 3

const hasGraphics = () => new OffscreenCanvas(1, 1).getContext('webgl2')?.isContextLost() === false

/** Fills a new graphics context with the volume. The browser gives back a lost one, but only empty, so the next one is made until one stays. */
async function fillGraphics(): Promise<void> {
  let faults = 0
  for (const began = performance.now(); ; await new Promise((resolve) => setTimeout(resolve, RESTORE_PAUSE_MS))) {
    try {
      painter = startPainter(store!.grid)
      await showVoxels(store!)
      painter.setLesions(marks)
      painter.tryOut()
      if (!painter.isLost()) return
    } catch (error) {
      if (hasGraphics()) faults++
      if (faults === MOST_FAULTS || performance.now() - began > MOST_RESTORING_MS) throw error
    }
  }
}

async function restoreGraphics(): Promise<void> {
  tell({ type: 'graphics', areLost: true })
  await fillGraphics()
  showWantedCuts()
  tell({ type: 'graphics', areLost: false })
}

function fail(error: unknown): void {
  tell({ type: 'failed', error })
}

/** Until the volume is ready, whoever prepares it sees to lost graphics himself. */
const areGraphicsLost = () => isReady && painter?.isLost() === true

async function work(): Promise<void> {
  for (;;) {
    const mine = change
    if (areGraphicsLost()) await restoreGraphics()
    else if (painter && isReady && scene && scene.width > 0 && scene.height > 0) await draw(painter, scene)
    if (mine === change && !areGraphicsLost()) await new Promise<void>((resolve) => (wake = resolve))
  }
}

function answerTo(question: Question): Answers[keyof Answers] {
  const sight = store && scene && { store, scene, marks }
  switch (question.about) {
    case 'aim':
      return sight && pick(sight, question.point)
    case 'hidden':
      return question.points.map((point) => sight !== undefined && isHidden(sight, point))
    case 'cut':
      return store !== undefined && takesTissue(store, question.cut, question.above)
  }
}

globalThis.onmessage = ({ data }: MessageEvent<ToPainter>) => {
  switch (data.type) {
    case 'begin':
      isMr = data.isMr
      prepare(data).catch(fail)
      break
    case 'scene':
      scene = data.scene
      noteChange()
      break
    case 'cuts':
      enqueueCuts(data.cuts)
      break
    case 'ask':
      tell({ type: 'answer', id: data.id, answer: answerTo(data.question) })
      break
    case 'lesions':
      lesions = data.lesions
      enqueue(async () => {
        marks = markLesions(lesions, store!.grid)
        painter?.setLesions(marks)
        tell({ type: 'marked' })
        noteChange()
      })
      break
  }
}
work().catch(fail)
