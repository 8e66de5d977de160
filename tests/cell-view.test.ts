/** Features learn from one object where things lie in a cell. This compares its answers with what is really drawn. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { parseHeaderOfBytes } from '../workers/header-parse/parse-file.ts'
import { makeDicom } from './dicom/make-dicom.ts'
import { makeSeries } from './dicom/make-series.ts'
import { writeFiles } from './dicom/write-files.ts'
import { startImagingPage } from './imaging-page/start-imaging-page.ts'

const WIDTH = 400
const HEIGHT = 300
/** Columns and rows of the first image. It is twice as high as wide, because its pixels are. */
const SIDE = 10
const ORIGIN = [5, 6, 7]

let close: () => Promise<void>
let page: Page

beforeAll(async () => {
  const attributes = { Rows: SIDE, PixelSpacing: [2, 1], ImagePositionPatient: ORIGIN, ImageOrientationPatient: [1, 0, 0, 0, 1, 0] }
  const image = (Columns: number, InstanceNumber: number) =>
    makeDicom({ ...attributes, Columns, InstanceNumber }, { pixel: (x, y) => (y > 1 ? 20 : x < 2 ? 100 : x >= Columns - 2 ? 60 : 20) })
  ;({ page, close } = await startImagingPage({ narrow: image(SIDE, 1), wide: image(SIDE * 6, 2) }, WIDTH, HEIGHT))
})

afterAll(() => close?.())

beforeEach(() =>
  page.evaluate(async () => {
    const view = imaging.cellView('cell')!
    await view.showSlice(1)
    view.present({ ...imaging.WHOLE_IMAGE, rotation: 0, mirrored: false, inverted: false, range: { lower: 0, upper: 100 } })
  }),
)

/** Where the first and the last pixel of the image's upper row lie in the cell, and the greys that are drawn there. */
const upperCorners = (columns = SIDE) =>
  page.evaluate(async (last) => {
    const view = imaging.cellView('cell')!
    await view.draw()
    const places = [view.placeOfPixel(0.5, 0.5)!, view.placeOfPixel(last + 0.5, 0.5)!] as const
    return { places: places.map((place) => place.map(Math.round)), greys: places.map(imaging.greyAt) }
  }, columns - 1)

type Turn = 'rotate' | 'horizontal' | 'vertical'

it.each<[string, readonly Turn[], readonly (readonly number[])[]]>([
  ['upright', [], [[133, 15], [268, 15]]],
  ['rotated clockwise, as large as now fits', ['rotate'], [[380, 60], [380, 240]]],
  ['flipped', ['horizontal'], [[268, 15], [133, 15]]],
  ['flipped and back', ['horizontal', 'horizontal'], [[133, 15], [268, 15]]],
  ['upside down', ['vertical'], [[133, 285], [268, 285]]],
  ['flipped, then rotated: still clockwise', ['horizontal', 'rotate'], [[380, 240], [380, 60]]],
  ['rotated, then flipped: left and right as the user sees them', ['rotate', 'horizontal'], [[20, 60], [20, 240]]],
])('stands %s', async (_, turns, places) => {
  await page.evaluate((turns) => {
    const view = imaging.cellView('cell')!
    for (const turn of turns) {
      const now = view.presentation()
      view.present(turn === 'rotate' ? imaging.rotatedBy(now, 90) : imaging.flipped(now, turn))
    }
  }, turns)
  expect(await upperCorners()).toEqual({ places, greys: [255, 153] })
})

it('stands as before once a larger view was closed', async () => {
  await page.evaluate(() => {
    const larger = document.createElement('div')
    larger.style.cssText = 'width: 800px; height: 600px'
    document.body.append(larger)
    imaging.enableStackViewport(larger, 'larger')
    imaging.disableStackViewportIfBound('larger', larger)
    larger.remove()
  })
  expect(await upperCorners()).toEqual({ places: [[133, 15], [268, 15]], greys: [255, 153] })
})

it('keeps zoom and orientation over slices of another shape and cells of another size', async () => {
  const wish = { zoom: 1.5, centre: [2, -3], rotation: 90, mirrored: true, inverted: true, range: { lower: 10, upper: 90 } } as const
  const kept = await page.evaluate(async (wish) => {
    const view = imaging.cellView('cell')!
    view.present(wish)
    const presentations = [view.presentation()]
    await view.showSlice(2)
    presentations.push(view.presentation())
    await view.showSlice(1)
    const element = document.querySelector<HTMLElement>('body > div')!
    const { width } = element.style
    element.style.width = '200px'
    imaging.resizeRenderingEngine()
    presentations.push(view.presentation())
    element.style.width = width
    imaging.resizeRenderingEngine()
    return [...presentations, view.presentation()]
  }, wish)
  for (const presentation of kept) {
    expect(presentation).toEqual({ ...wish, zoom: expect.closeTo(1.5), centre: [expect.closeTo(2), expect.closeTo(-3)] })
  }
})

it('tells pixels and points of the patient under a place on the page, and back', async () => {
  const told = await page.evaluate(() => {
    const view = imaging.cellView('cell')!
    view.present({ zoom: 3, centre: [-4, -8], rotation: 90 })
    const [clientX, clientY] = view.placeOfPixel(1.5, 0.5)!
    const point = view.patientPointAt({ clientX, clientY })!
    return { pixel: view.pixelAt({ clientX, clientY }), point, back: view.placeOf(point)!.map((part, axis) => part - [clientX, clientY][axis]!) }
  })
  expect(told.pixel).toMatchObject({ column: 1, row: 0, value: 100, displayed: 255 })
  expect(told.point).toEqual([expect.closeTo(ORIGIN[0]! + 1), expect.closeTo(ORIGIN[1]!), expect.closeTo(ORIGIN[2]!)])
  expect(told.back).toEqual([expect.closeTo(0), expect.closeTo(0)])
})

it('keeps the image on screen while others come before it', async () => {
  const told = await page.evaluate(async () => {
    const view = imaging.cellView('cell')!
    const [narrow, wide] = view.imageIds() as [string, string]
    imaging.replaceStackImages('cell', [wide, narrow])
    const kept = { imageId: view.imageId() === narrow, shown: view.slice().shown }
    await view.showSlice(1)
    const moved = view.imageId() === wide
    imaging.replaceStackImages('cell', [narrow, wide])
    return { ...kept, moved }
  })
  expect(told).toEqual({ imageId: true, shown: 2, moved: true })
})

it('keeps no second copy of the pixels that have been decoded', async () => {
  const stored = await page.evaluate(() => imaging.cellView('cell')!.imageIds().map((imageId) => imaging.headerOfImage(imageId)?.PixelData))
  expect(stored).toEqual([undefined, undefined])
})

it('has a scale that says how long it is, also where another zoom leaves it as long on screen', async () => {
  await page.evaluate(() => {
    imaging.attachViewportTools('cell')
    imaging.setViewportScaleOverlayEnabled('cell', true)
  })
  for (const [zoom, label] of [[1, '5 mm'], [0.5, '1 cm']] as const) {
    await page.evaluate((zoom) => imaging.cellView('cell')!.present({ zoom }), zoom)
    await expect.poll(() => page.locator('.svg-layer text').textContent()).toBe(label)
  }
})

it('is drawn in the size that it has now, while a clip plays beside it', async () => {
  const widths = await page.evaluate(async () => {
    const element = document.querySelector<HTMLElement>('body > div')!
    const other = element.cloneNode() as HTMLDivElement
    document.body.append(other)
    imaging.enableStackViewport(other, 'other')
    const drawn: number[] = []
    for (const sizes of [[300], [400, 300]]) {
      await imaging.cellView('cell')!.draw()
      const picture = imaging.cellView('other')!.draw()
      for (const size of sizes) {
        element.style.width = `${size}px`
        imaging.resizeRenderingEngine()
      }
      await picture
      drawn.push(element.querySelector('canvas')!.width)
    }
    return drawn
  })
  expect(widths).toEqual([300, 300])
})

it('opens a plane on a slice, stays where the user has gone on it, though further images move the middle of it, and at the edge if the next volume ends before', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'orvelle-plane-'))
  // The images lean, as those of most heads do, so that each further one also reaches further forward.
  const leaning = (slice: number) => ({ ImageOrientationPatient: [1, 0, 0, 0, 0.8, 0.6], ImagePositionPatient: [0, -2.4 * slice, 3.2 * slice] })
  const files = makeSeries({ slices: 8, spacing: 4 }, { Rows: 8, Columns: 8 }).map((image, slice) =>
    [path.join(folder, `${slice}`), makeDicom({ ...image, ...leaning(slice) })] as const)
  await writeFiles(folder, Object.fromEntries(files.map(([file, bytes]) => [path.basename(file), bytes])))
  const { opened, back, before, after, edge } = await page.evaluate(async (all) => {
    const element = document.querySelector<HTMLDivElement>('body > div')!
    const show = async (count: number, view: object) => {
      const volume = await imaging.loadMprVolume({ seriesInstanceUID: 'grows', instances: all.slice(0, count) })
      await imaging.showReformat({ element, viewportId: 'cell', plane: 'coronal', view, onReplace() {} }, volume)
      return imaging.cellView('cell')!
    }
    const first = await show(4, {})
    const opened = first.patientPointInMiddle()!
    const { shown } = first.slice()
    await first.showSlice(shown + 1)
    await first.showSlice(shown)
    const back = first.patientPointInMiddle()!
    first.present({ zoom: 2, centre: [1, 3] })
    const middle = first.patientPointInMiddle()!
    const view = { ...first.presentation(), middle }
    // Meanwhile the cell has shown something else, such as its acquired images.
    await show(4, {})
    const after = (await show(8, view)).patientPointInMiddle()!
    return { opened, back, before: middle, after, edge: (await show(4, { middle: [0, 1000, 0] })).slice() }
  }, files.map(([file, bytes]) => parseHeaderOfBytes(file, bytes).instance!))
  await rm(folder, { recursive: true })
  expect(back).toEqual(opened.map((part) => expect.closeTo(part, 0)))
  // The next plane lies more than 2 mm away.
  expect(Math.hypot(...after.map((place, axis) => place - before[axis]!))).toBeLessThan(1.1)
  expect([1, edge.total]).toContain(edge.shown)
})
