/**
 * The thread that draws a volume, so that the page answers its user however long a picture takes. Each picture comes
 * quick and coarse at first and grows fine as long as nothing changes.
 */
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Voxels } from '#shared/images/voxel-type.ts'
import { cutting, maskOf } from './cut.ts'
import { markLesions } from './lesion-bodies.ts'
import type { FromPainter, LesionOutlines, Scene, ToPainter } from './messages.ts'
import { computeMrIntensityRange, computeMrMipWindow, MR_FALLBACK_RANGE } from './mr-range.ts'
import { createPainter, type Painter, type Stroke } from './volume-painter.ts'
import { pick } from './pick.ts'
import { smoothing } from '../smooth-voxels.ts'
import { joined, scaleSignal, writing, type VoxelStore } from './voxel-store.ts'

const tell = (message: FromPainter, transfer: Transferable[] = []) => postMessage(message, { transfer })

/** How long work may go on before the next message is heard. */
const AT_A_STRETCH_MS = 24
/** What a picture may take while things move: about as much as the eye forgives. */
const QUICK_MS = 120
const MOST_COARSE = 6
const HALF_FINE = 2.5
/** Of a voxel, from one look to the next: with longer steps thin bone has gaps, and what is smooth has rings. */
const FINE_PACE = 0.7
/** There is nothing in it that a long step could miss, and no line of sight ends early. */
const HAZE_PACE = 3

const { port1, port2 } = new MessageChannel()
const waiting: (() => void)[] = []
port1.onmessage = () => waiting.shift()?.()
/** Lets everybody else have a turn. A timer would wait longer. */
const others = () =>
  new Promise<void>((resolve) => {
    waiting.push(resolve)
    port2.postMessage(null)
  })

/** Does long work bit by bit. `goesOn` is asked in between. */
async function inBits(work: Iterable<number>, tellShare: (share: number) => void, goesOn = () => true): Promise<boolean> {
  let since = performance.now()
  for (const share of work) {
    if (performance.now() - since < AT_A_STRETCH_MS) continue
    tellShare(share)
    await others()
    if (!goesOn()) return false
    since = performance.now()
  }
  return true
}

type Start = Extract<ToPainter, { type: 'begin' }>

let start: Start | undefined
const slices: Voxels[] = []
let store: VoxelStore | undefined
let lesions: readonly LesionOutlines[] = []
let painter: Painter | undefined
let scene: Scene | undefined
/** Each change makes what is being drawn old. */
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

async function prepare({ grid, isMr, isAngio }: Start): Promise<void> {
  const voxels = joined(slices.splice(0))
  const dimensions = [grid.columns, grid.rows, grid.slices] as const
  const tellPart = (from: number, to: number) => (share: number) => tell({ type: 'preparing', share: from + share * (to - from) })
  if (isMr) scaleSignal(voxels)
  // Vessels are as thin as the noise is fine.
  if (isMr && !isAngio) await inBits(smoothing(voxels, dimensions), tellPart(0, 0.6))
  const range = isMr ? { ...(computeMrIntensityRange(voxels, isAngio) ?? MR_FALLBACK_RANGE), ...computeMrMipWindow(voxels, dimensions) } : null
  store = { grid, voxels }
  painter = startPainter(grid)
  await inBits(writing(painter, store), tellPart(isMr ? 0.6 : 0, 1))
  tell({ type: 'ready', range })
  noteChange()
}

/** How many px of the screen share one line of sight while things move, along each side; found out by trying. */
let coarseness = 4
/** What a row took at last, for each px of its width. */
let msPerPixel = 0.00005

/** Bit by bit, as long as `goesOn` says so. */
async function strokes(drawn: Scene, stroke: Stroke, goesOn: () => boolean): Promise<boolean> {
  for (let row = 0; row < stroke.height; ) {
    const rows = Math.min(stroke.height - row, Math.max(4, Math.round(AT_A_STRETCH_MS / (msPerPixel * stroke.width))))
    const began = performance.now()
    painter!.stroke(drawn, stroke, row, rows)
    msPerPixel = Math.max(1e-7, (performance.now() - began) / (rows * stroke.width))
    row += rows
    if (row >= stroke.height) break
    await others()
    if (!goesOn()) return false
  }
  return true
}

function show(drawn: Scene, stroke: Stroke, isFinal: boolean): void {
  if (painter!.isLost()) return noteChange()
  const picture = painter!.picture(drawn, stroke)
  tell({ type: 'picture', picture, scene: drawn, isFinal }, [picture])
}

const finestSpacing = ({ spacing }: VolumeGrid) => Math.min(...spacing)

/** More of them take the grain out of a picture and the steps out of its edges. */
const turnsFor = (quality: number) => Math.max(1, Math.round(1 + quality * 11))

async function draw(drawn: Scene): Promise<void> {
  const mine = change
  const isCurrent = () => mine === change
  const isHaze = drawn.look.light === null && !drawn.isMip
  const pace = finestSpacing(store!.grid) * FINE_PACE * (isHaze ? HAZE_PACE : 1)
  const quick: Stroke = {
    width: Math.ceil(drawn.width / coarseness), height: Math.ceil(drawn.height / coarseness), turn: 0, pace: Math.max(pace, finestSpacing(store!.grid)),
  }
  const began = performance.now()
  // At one go: in bits it would take up to three times as long, and a hand that never rests is to see it all the same.
  painter!.stroke(drawn, quick, 0, quick.height)
  const took = performance.now() - began
  coarseness = Math.min(MOST_COARSE, Math.max(1, coarseness * Math.sqrt(took / QUICK_MS) ** 0.7))
  show(drawn, quick, false)
  if (drawn.isMoving) return
  // A picture that is fine will be long in coming.
  if (coarseness > HALF_FINE) {
    const half: Stroke = { ...quick, width: Math.ceil(drawn.width / 2), height: Math.ceil(drawn.height / 2) }
    if (!(await strokes(drawn, half, isCurrent))) return
    show(drawn, half, false)
  }
  const turns = turnsFor(drawn.quality)
  for (let turn = 0; turn < turns; turn++) {
    const fine: Stroke = { width: drawn.width, height: drawn.height, turn, pace }
    if (!(await strokes(drawn, fine, isCurrent))) return
    // The first is already finer than what is there; the others change little by themselves.
    if (turn === 0 || turn === 3 || turn === turns - 1) show(drawn, fine, turn === turns - 1)
  }
}

/** What changes the volume, one after the other. */
let jobs = Promise.resolve()
/** Counts how often everything that was cut has been put back: cuts from before then are void. */
let restored = 0

const enqueue = (job: () => Promise<unknown>) => {
  jobs = jobs.then(job).then(() => {}, fail)
}

async function cut({ outline, eye, width, height }: Extract<ToPainter, { type: 'cut' }>, isWanted: () => boolean): Promise<void> {
  if (!store || !isWanted()) return
  const { grid, voxels } = store
  const removed = store.removed?.slice() ?? new Uint8Array(voxels.length)
  let count = 0
  const shares = function* () {
    let slice = 0
    for (const each of cutting(removed, grid, maskOf(outline, width, height), eye)) {
      count += each
      yield ++slice / grid.slices
    }
  }
  const isDone = await inBits(shares(), (share) => tell({ type: 'cutting', share: share / 2 }), isWanted)
  if (isDone && count > 0) await showVoxels({ grid, voxels, removed }, (share) => tell({ type: 'cutting', share: 0.5 + share / 2 }))
}

function enqueueCut(order: Extract<ToPainter, { type: 'cut' }>): void {
  const mine = restored
  tell({ type: 'cutting', share: 0 })
  enqueue(() => cut(order, () => mine === restored).finally(() => {
    tell({ type: 'cutting', share: null })
    noteChange()
  }))
}

async function showVoxels(next: VoxelStore, tellShare: (share: number) => void): Promise<void> {
  store = next
  await inBits(writing(painter!, next), tellShare)
  // Only there are the faces of a cut shown as images.
  if (start?.isMr) painter!.writeRemoved(next.removed)
  noteChange()
}

const RESTORE_PAUSE_MS = 400
/** How long a machine may take to start its graphics process again. */
const MOST_RESTORING_MS = 20_000

/** A context that comes back is empty; a new one is as good. */
async function restoreGraphics(): Promise<void> {
  tell({ type: 'graphics', areLost: true })
  const began = performance.now()
  for (;;) {
    await new Promise((resolve) => setTimeout(resolve, RESTORE_PAUSE_MS))
    try {
      painter = startPainter(store!.grid)
      await showVoxels(store!, () => {})
      painter.writeLesions(markLesions(lesions, store!.grid))
      if (!painter.isLost()) break
    } catch (error) {
      if (performance.now() - began > MOST_RESTORING_MS) throw error
    }
  }
  tell({ type: 'graphics', areLost: false })
}

function fail(error: unknown): void {
  tell({ type: 'failed', error })
}

async function work(): Promise<void> {
  for (;;) {
    const mine = change
    if (painter?.isLost()) await restoreGraphics()
    else if (painter && scene && scene.width > 0 && scene.height > 0) await draw(scene)
    if (mine === change && !painter?.isLost()) await new Promise<void>((resolve) => (wake = resolve))
  }
}

globalThis.onmessage = ({ data }: MessageEvent<ToPainter>) => {
  switch (data.type) {
    case 'begin':
      start = data
      break
    case 'slice':
      slices.push(data.voxels)
      if (slices.length === start?.grid.slices) prepare(start).catch(fail)
      break
    case 'scene':
      scene = data.scene
      noteChange()
      break
    case 'cut':
      enqueueCut(data)
      break
    case 'pick':
      tell({ type: 'picked', id: data.id, point: store && scene && pick(store, scene, data.point) })
      break
    case 'lesions':
      lesions = data.lesions
      enqueue(async () => {
        painter?.writeLesions(markLesions(lesions, store!.grid))
        tell({ type: 'marked' })
        noteChange()
      })
      break
    case 'uncut':
      restored++
      enqueue(async () => (store?.removed ? showVoxels({ grid: store.grid, voxels: store.voxels }, () => {}) : noteChange()))
      break
  }
}
work().catch(fail)
