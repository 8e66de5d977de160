import { beforeEach, expect, test, vi } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { areaOf, regionOf } from '../../../../workers/lesions/region.ts'
import { measuredCell } from '../../../../tests/measured-cell.ts'
import { UnreadableImageError } from '../../../imaging/index.ts'
import { addLesion, changeLesion, newWizard, NOTHING_DRAWN, type LesionDrawing, type Wizard } from '../../../lesions/index.ts'
import { wizardOf, type Flow } from './flow.ts'
import { abandonGrow, cancelGrow, growLesion } from './grow-lesion.ts'

const [SIDE, SLICES] = [12, 7]

let onImage = (_uid: string): void => {}
/** A block of 4 x 4 pixels on slices 1 to 5 is brighter than the rest. */
vi.mock('../../../imaging/index.ts', async (load) => ({
  ...(await load<object>()),
  imageIdsOfInstance: ({ sopInstanceUID }: InstanceRecord) => [sopInstanceUID],
  imageValues: async (uid: string) => {
    onImage(uid)
    const isInside = (at: number) => ![0, 6].includes(Number(uid)) && [at % SIDE, Math.floor(at / SIDE)].every((place) => place >= 4 && place < 8)
    return { columns: SIDE, rows: SIDE, values: Array.from({ length: SIDE * SIDE }, (_, at) => (isInside(at) ? 60 : 10)) }
  },
}))
const edits: LesionDrawing[] = []
vi.mock('../../measured/edit-lesion.ts', () => ({
  editLesion: (_cell: unknown, _lesion: string, edit: (drawing: LesionDrawing) => LesionDrawing) => void edits.push(edit(BY_HAND)),
}))

const BY_HAND: LesionDrawing = {
  ...NOTHING_DRAWN, regions: new Map([['0', regionOf({ x: 4, y: 4, width: 1, height: 1, resolution: 1, inside: new Uint8Array([1]) })!]]),
}
const READY: Wizard = {
  ...newWizard(true), step: 4, seed: { image: '3', x: 5.5, y: 5.5, value: 60 }, range: { low: 70, high: 50 }, box: { x0: 10, y0: 10, x1: 2, y1: 2 },
}

function begin(change: Partial<Wizard> = {}, common: Partial<InstanceRecord> = { pixelSpacing: [1, 1] }): Flow {
  const instances = Array.from({ length: SLICES }, (_, at): InstanceRecord => ({
    filePath: `${at}`, hasPixelData: true, sopInstanceUID: `${at}`, rows: SIDE, columns: SIDE, imagePositionPatient: [0, 0, at * 2],
    imageOrientationPatient: [1, 0, 0, 0, 1, 0], ...common,
  }))
  const cell = measuredCell(instances)
  const lesionId = cell.lesions.getState().activeId
  cell.lesions.setState((list) => changeLesion(list, lesionId, (lesion) => ({ ...lesion, drawing: BY_HAND, wizard: { ...READY, ...change } })))
  return { cell, lesionId }
}

beforeEach(() => {
  vi.stubGlobal('Worker', undefined)
  edits.length = 0
  onImage = () => {}
})

test('all outlines come at once, beside those drawn by hand', async () => {
  const flow = begin()
  await growLesion(flow)
  expect(edits.map(({ regions }) => [...regions].map(([uid, region]) => [uid, areaOf(region)]))).toEqual([
    [['0', 1], ['1', 16], ['2', 16], ['3', 16], ['4', 16], ['5', 16]],
  ])
  expect(wizardOf(flow)).toMatchObject({ step: 5, busy: null, loading: null, error: null, grownSlices: 5, cut: null })
})

test('a slice that cannot be read is left out, and the lesion grows past it', async () => {
  const flow = begin()
  onImage = (uid) => {
    if (uid === '2' || uid === '6') throw new UnreadableImageError('damaged', 'cut off')
  }
  await growLesion(flow)
  expect(edits.map(({ regions }) => [...regions.keys()])).toEqual([['0', '1', '3', '4', '5']])
  expect(wizardOf(flow)).toMatchObject({ step: 5, error: null, leftOut: [7] })
  // Nothing is known of the lesion without the slice that it was to grow from.
  onImage = (uid) => {
    if (uid === '3') throw new UnreadableImageError('damaged', 'cut off')
  }
  await growLesion(flow)
  expect(wizardOf(flow)).toMatchObject({ error: 'loadFailed' })
})

test('a lesion never grows into another one of the cell', async () => {
  const flow = begin()
  const lower = regionOf({ x: 4, y: 6, width: 4, height: 2, resolution: 1, inside: new Uint8Array(8).fill(1) })!
  flow.cell.lesions.setState((list) =>
    changeLesion(addLesion(list, 'other'), 'other', (lesion) => ({ ...lesion, drawing: { ...NOTHING_DRAWN, regions: new Map([['3', lower]]) } })))
  await growLesion(flow)
  expect(edits.map(({ regions }) => ['2', '3'].map((uid) => areaOf(regions.get(uid)!)))).toEqual([[16, 8]])
})

test('the user is told when the lesion goes on beyond the block that his box allows', async () => {
  const flow = begin({ box: { x0: 5, y0: 5, x1: 7, y1: 7 } })
  await growLesion(flow)
  expect(wizardOf(flow)).toMatchObject({ step: 5, grownSlices: 3, cut: [3, 5] })
})

test.each<readonly [string, Partial<Wizard>]>([
  ['seedOutOfRange', { range: { low: 20, high: 30 } }],
  ['seedOutsideBox', { box: { x0: 0, y0: 0, x1: 2, y1: 2 } }],
  ['leaked', { range: { low: 0, high: 100 }, box: { x0: -3, y0: 2, x1: 10, y1: 10 } }],
  ['needSeed', { seed: null }],
  ['loadFailed', { seed: { ...READY.seed!, image: 'gone' } }],
])('%s: the earlier outlines stay', async (error, change) => {
  const flow = begin(change)
  await growLesion(flow)
  expect(edits).toEqual([])
  expect(wizardOf(flow)).toMatchObject({ step: 4, busy: null, loading: null, error })
})

test('without pixel spacing there would be no volume', async () => {
  const flow = begin({}, {})
  await growLesion(flow)
  expect(wizardOf(flow).error).toBe('noPixelSpacing')
})

test.each([
  ['cancelled', cancelGrow, { busy: null, loading: null, error: 'cancelled' }],
  ['given up without a word', abandonGrow, { busy: 'growing', error: null }],
])('%s while images are read', async (_, end, expected) => {
  const flow = begin()
  onImage = (uid) => void (uid === '2' && end(flow))
  await growLesion(flow)
  expect(edits).toEqual([])
  expect(wizardOf(flow)).toMatchObject({ step: 4, ...expected })
})
