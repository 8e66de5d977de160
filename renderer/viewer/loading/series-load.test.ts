import { expect, it } from 'vitest'
import { SOURCE_CHANGED } from '#shared/errors/source-changed.ts'
import type { FrameOutcome } from './read-frame.ts'
import { advanceLoad, NOTHING_LOADED, type LoadEvent, type LoadStep, type SeriesLoad } from './series-load.ts'
import type { StackFrame } from './stack-frames.ts'

/** A frame has a letter as its id. If several frames are in one file, they have the same letter and a number. */
const frame = (imageId: string): StackFrame => ({ imageId, instance: { filePath: imageId[0]!, hasPixelData: true } })
const framesOf = (names: string) => names.split(' ').filter(Boolean).map(frame)

const damaged: FrameOutcome = { ok: false, lost: 'frame', error: 'damaged' }
const refused: FrameOutcome = { ok: false, lost: 'refused', error: 'refused' }

function told(step: LoadStep): string {
  if (step.do === 'read') return `read ${step.frame.imageId}${step.isPatient ? '' : ' once'}`
  if (step.do === 'open' || step.do === 'hear') return `${step.do} ${step.frame.imageId}`
  if (step.do === 'tellPosition') return 'tell position'
  return step.do === 'show' ? `show ${step.imageId}` : step.do
}

/** A cell that loads nothing. It answers to each event what there would be to do. */
function startCell() {
  let load: SeriesLoad = NOTHING_LOADED
  const happens = (event: LoadEvent): string[] => {
    const decision = advanceLoad(load, event)
    load = decision.load
    return decision.steps.map(told)
  }
  const number = () => load.number
  return {
    state: () => load,
    number,
    happens,
    /** With an image, the cell was led there before it came on screen. */
    begin(names: string, imageId?: string) {
      if (imageId) happens({ type: 'asked', imageId })
      return happens({ type: 'begin', frames: framesOf(names), imageId: undefined })
    },
    prepared: (of = number()) => happens({ type: 'prepared', number: of }),
    read: (name: string, outcome: FrameOutcome = { ok: true }, of = number()) => happens({ type: 'read', number: of, frame: frame(name), outcome }),
    heard: (name: string) => happens({ type: 'heard', number: number(), frame: frame(name) }),
    opened: (of = number()) => happens({ type: 'opened', number: of }),
    changed: (names: string, aimed?: string) => happens({ type: 'changed', frames: framesOf(names), aimed }),
  }
}

function startReady(names: string, imageId?: string) {
  const cell = startCell()
  cell.begin(names, imageId)
  cell.opened()
  return cell
}

it('goes from the slice asked for to the rest of the series', () => {
  const cell = startCell()
  expect([cell.begin('a b c', 'b'), cell.prepared(), cell.read('b'), cell.opened()]).toEqual([
    ['prepare'], ['read b'], ['open b'], ['welcome', 'show b', 'tell position', 'fill'],
  ])
  expect(cell.state().phase).toBe('ready')
})

it('knows where images lie as soon as their headers say so, though the list is the same', () => {
  const cell = startReady('a b')
  const frames = cell.state().frames.map((frame) => ({ ...frame, instance: { ...frame.instance, imagePositionPatient: [0, 0, 5] as const } }))
  expect([cell.happens({ type: 'changed', frames, aimed: 'a' }), cell.state().frames]).toEqual([[], frames])
})

it('gives up all frames that a file claims and does not hold at once', () => {
  const cell = startReady('a a&frame=2 a&frame=3 a&frame=4 b')
  cell.read('a&frame=4', { ok: false, lost: 2, error: 'damaged' })
  expect([...cell.state().broken]).toEqual(['a&frame=3', 'a&frame=4'])
})

it('begins with the first image that can be shown, however many before it cannot', () => {
  const cell = startCell()
  cell.begin('a1 a2 b c d e')
  cell.prepared()
  expect(cell.read('a1', { ...damaged, lost: 'file' })).toEqual(['read b'])
  expect(['b', 'c', 'd'].map((name) => cell.read(name, damaged))).toEqual([['read c'], ['read d'], ['read e']])
  expect([cell.read('e'), cell.opened()]).toEqual([['open e'], ['welcome', 'tell position', 'fill']])
  expect(cell.state().broken.size).toBe(5)
})

it('gives a drive time to start once, and refused files another chance behind the first image', () => {
  const cell = startCell()
  cell.begin('a b c')
  expect([cell.prepared(), cell.read('a', refused), cell.read('b', refused), cell.read('c')]).toEqual([
    ['read a'], ['read b once'], ['read c once'], ['open c'],
  ])
  cell.opened()
  expect([cell.state().broken.size, cell.state().refused.size]).toEqual([0, 0])
})

it('says why the first image failed when none can be shown, and goes on when a scan finds more', () => {
  const cell = startCell()
  cell.begin('a b')
  cell.prepared()
  cell.read('a', refused)
  expect(cell.read('b', damaged)).toEqual(['giveUp'])
  expect(cell.state()).toMatchObject({ phase: 'error', failure: 'refused' })
  expect(cell.changed('a b c')).toEqual(['prepare'])
  expect(cell.prepared()).toEqual(['read c once'])
})

it('shows what is left of a series when a file was replaced, and does not look for it on the whole of another stick', () => {
  const changed: FrameOutcome = { ok: false, lost: 'refused', error: new Error(SOURCE_CHANGED) }
  const cell = startCell()
  cell.begin('a b c d e f g')
  cell.prepared()
  expect(['a', 'b', 'c', 'd'].map((name) => cell.read(name, changed))).toEqual([['read b once'], ['read c once'], ['read d once'], ['giveUp']])
  expect(cell.changed('a b c d x')).toEqual(['prepare'])
})

it('takes a file in that was incomplete or away before', () => {
  const mended = (name: string): LoadEvent => ({ type: 'mended', number: cell.number(), frame: frame(name) })
  let cell = startReady('a b1 b2 c')
  for (const name of ['b1', 'b2', 'c']) cell.read(name, damaged)
  expect([cell.happens(mended('b1')), [...cell.state().broken]]).toEqual([['fill', 'countFailed'], ['c']])

  cell = startCell()
  cell.begin('a')
  cell.prepared()
  expect(cell.read('a', refused)).toEqual(['giveUp'])
  expect([cell.happens(mended('a')), cell.prepared()]).toEqual([['prepare'], ['read a']])
})

it('takes nothing from an earlier load that finishes late', () => {
  const cell = startCell()
  cell.begin('a b')
  const earlier = cell.number()
  cell.begin('a b')
  const before = cell.state()
  expect([cell.prepared(earlier), cell.read('a', damaged, earlier), cell.read('a', undefined, earlier), cell.opened(earlier)]).toEqual([[], [], [], []])
  expect(cell.happens({ type: 'failed', number: earlier, error: 'late' })).toEqual([])
  expect(cell.state()).toBe(before)
  cell.happens({ type: 'end' })
  expect(cell.opened(before.number)).toEqual([])
})

const touched: LoadEvent = { type: 'touched' }
const rested = (aimed: string): LoadEvent => ({ type: 'rested', aimed })
const STAYS = ['replaceImages', 'tell position', 'fill']

it('goes on to the first slice once the scan puts no more before it, and only after that has been read', () => {
  const cell = startReady('d')
  expect([cell.changed('c d', 'd'), cell.changed('a b c d', 'd'), cell.read('a')]).toEqual([STAYS, STAYS, []])
  expect([cell.happens(rested('d')), cell.read('c'), cell.read('a', damaged), cell.read('b')]).toEqual([['read a once'], [], ['read b once'], ['hear b']])
  expect(cell.heard('b')).toEqual(['show b', 'tell position'])
  expect(cell.happens(rested('b'))).toEqual([])
})

it.each<[string, (cell: ReturnType<typeof startCell>) => void]>([
  ['has done something there', (cell) => cell.happens(touched)],
  ['does something at the last moment', (cell) => [cell.happens(rested('b')), cell.read('a'), cell.happens(touched)]],
  ['was led to that very image', (cell) => cell.happens({ type: 'asked', imageId: 'b' })],
  ['was led there, and has come back from another', (cell) => [cell.happens({ type: 'asked', imageId: 'c' }), cell.happens({ type: 'moved', aimed: 'b' })]],
])('keeps the image on screen for who %s', (_, act) => {
  const cell = startReady('b c')
  cell.changed('a b c', 'b')
  act(cell)
  expect([cell.heard('a'), cell.happens(rested('b')), cell.read('a'), cell.changed('_ a b c', 'b')]).toEqual([[], [], [], STAYS])
  // The cell comes back with this image, after it was out of sight.
  cell.happens({ type: 'end' })
  cell.happens({ type: 'begin', frames: framesOf('_ a b c'), imageId: 'b' })
  expect(cell.prepared()).toEqual(['read b'])
})

it('takes no press for one on an image before there is any, and takes one on a picture whose viewport is still being made', () => {
  const open = (pressedAt: 'loading' | 'painted') => {
    const cell = startCell()
    cell.begin('b')
    if (pressedAt === 'loading') cell.happens(touched)
    cell.prepared()
    cell.read('b')
    if (pressedAt === 'painted') cell.happens(touched)
    cell.changed('a b', 'b')
    cell.happens(rested('b'))
    return cell.opened()
  }
  expect([open('loading'), open('painted')]).toEqual([['welcome', 'tell position', 'read a once', 'fill'], ['welcome', 'tell position', 'fill']])
})

it('does nothing when the same images come in a new list', () => {
  expect(startReady('a b').changed('a b', 'a')).toEqual([])
})

it('stays with the image to which it was led, however the list grows, until the user goes elsewhere', () => {
  const begun = startCell()
  begun.begin('c d', 'd')
  begun.prepared()
  expect([begun.changed('a b c d'), begun.read('d'), begun.opened()]).toEqual([['replaceImages'], ['open d'], ['welcome', 'show d', 'tell position', 'fill']])
  expect(begun.changed('_ a b c d', 'd')).toEqual(['replaceImages', 'tell position', 'fill'])

  const cell = startReady('b c')
  expect(cell.happens({ type: 'asked', imageId: 'b' })).toEqual(['show b'])
  expect(cell.changed('a b c', 'b')).toEqual(['replaceImages', 'tell position', 'fill'])
})

it('keeps an image in mind until it is listed, unless the user moves on', () => {
  const ask = (imageId: string): LoadEvent => ({ type: 'asked', imageId })
  const cell = startReady('a b')
  expect([cell.happens(ask('d')), cell.changed('a b c', 'b'), cell.changed('a b c d', 'b')]).toEqual([
    [], ['replaceImages', 'tell position', 'fill'], ['replaceImages', 'show d', 'tell position', 'fill'],
  ])
  cell.happens(ask('f'))
  expect(cell.happens({ type: 'moved', aimed: 'b' })).toEqual(['fill'])
  expect(cell.changed('a b c d e f', 'b')).not.toContain('show f')
})

it('waits without an image until headers tell of one', () => {
  const cell = startCell()
  expect([cell.begin(''), cell.state().phase, cell.changed('a')]).toEqual([[], 'idle', ['prepare']])
})
