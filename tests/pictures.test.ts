/** Pictures for exports hold the exact pixels of the image in any orientation, and the drawings where the user has drawn them. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { makeDicom } from './dicom/make-dicom.ts'
import { writeFiles } from './dicom/write-files.ts'
import { startPlainBrowser } from './plain-browser.ts'

const [WIDTH, HEIGHT] = [400, 300]
const [COLUMNS, ROWS] = [61, 46]

/** The columns of thin lines. */
const LINES = [21, 90, 163, 222]
const lines = (x: number) => (LINES.includes(x) ? 240 : 0)

let folder: string
let browser: Awaited<ReturnType<typeof startPlainBrowser>>
let page: Page

/** No pixel is black or white, so that the image can be told from its surroundings, also when it is inverted. */
const valueAt = (x: number, y: number) => 1 + ((x * 37 + y * 91 + x * y * 13) % 254)
const image: readonly (readonly number[])[] = Array.from({ length: ROWS }, (_, y) => Array.from({ length: COLUMNS }, (_, x) => valueAt(x, y)))

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-pictures-'))
  const root = path.join(import.meta.dirname, 'imaging-page')
  const pagesFolder = path.join(folder, 'pages')
  await build({ root, configFile: path.join(root, '../../vite.config.ts'), logLevel: 'error', build: { outDir: pagesFolder, minify: false } })
  const shape = { Columns: COLUMNS, Rows: ROWS, ImagePositionPatient: [0, 0, 0], ImageOrientationPatient: [1, 0, 0, 0, 1, 0] }
  await writeFiles(folder, {
    square: makeDicom(shape, { pixel: valueAt }),
    tall: makeDicom({ ...shape, PixelSpacing: [2, 1], InstanceNumber: 2 }, { pixel: valueAt }),
    fine: makeDicom({ ...shape, Columns: 240, Rows: 240, InstanceNumber: 4 }, { pixel: lines }),
    coloured: makeDicom({ ...shape, Columns: 240, Rows: 240, InstanceNumber: 5, SamplesPerPixel: 3, BitsAllocated: 8 }, { pixel: lines }),
    patchy: makeDicom({
      ...shape, Columns: 2, Rows: 2, BitsAllocated: 32, InstanceNumber: 3, PixelData: undefined, SamplesPerPixel: 1, PhotometricInterpretation: 'MONOCHROME2',
      '7FE00008:OF': new Uint8Array(Float32Array.of(NaN, 100, -1e9, 200).buffer),
    }),
  })
  browser = await startPlainBrowser({ pagesFolder })
  page = browser.page
  await page.waitForFunction(() => 'imaging' in globalThis)
  const files = ['square', 'tall', 'patchy', 'fine', 'coloured'].map((name) => path.join(folder, name))
  await page.evaluate(([files, width, height]) => imaging.show(files, width, height), [files, WIDTH, HEIGHT] as const)
})

afterAll(async () => {
  await browser?.close()
  await rm(folder, { recursive: true, force: true })
})

type Look = { readonly rotation?: number; readonly mirrored?: boolean; readonly inverted?: boolean; readonly slice?: number }

/** Takes a picture at the image's own resolution. Answers its greys, without the surroundings of the image. */
const pixelByPixel = ({ slice = 1, ...look }: Look) =>
  page.evaluate(
    async ({ slice, look }) => {
      const view = imaging.cellView('cell')!
      await view.showSlice(slice)
      view.present({ ...imaging.WHOLE_IMAGE, rotation: 0, mirrored: false, inverted: false, range: { lower: 0, upper: 255 }, ...look })
      const { width, height } = imaging.sizeOnScreen('cell')!
      const scale = 1 / imaging.pixelEdgeOnScreen('cell')!
      const { canvas } = imaging.drawImage('cell', { width: Math.round(width * scale), height: Math.round(height * scale), scale })!
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
      const rows = Array.from({ length: canvas.height }, (_, y) => Array.from({ length: canvas.width }, (_, x) => data[(y * canvas.width + x) * 4]!))
      return rows.map((row) => row.filter((grey) => grey > 0)).filter((row) => row.length > 0)
    },
    { slice, look },
  )

const turned = (rows: readonly (readonly number[])[]) => rows[0]!.map((_, x) => rows.map((row) => row[x]!).toReversed())
const mirrored = (rows: readonly (readonly number[])[]) => rows.map((row) => row.toReversed())

it.each<[string, Look, readonly (readonly number[])[]]>([
  ['upright', {}, image],
  ['rotated', { rotation: 90 }, turned(image)],
  ['upside down', { rotation: 180 }, turned(turned(image))],
  ['mirrored', { mirrored: true }, mirrored(image)],
  ['inverted', { inverted: true }, image.map((row) => row.map((grey) => 255 - grey))],
  ['mirrored, then rotated', { mirrored: true, rotation: 270 }, turned(turned(turned(mirrored(image))))],
])('holds each pixel of an image that is %s', async (_, look, expected) => {
  expect(await pixelByPixel(look)).toEqual(expected)
})

it.each([['a grey', 4, 8], ['a coloured', 5, 8], ['a coloured', 5, 1.9]])('keeps the thin lines of %s image', async (_, slice, reduction) => {
  const greys = await page.evaluate(async ([slice, reduction]) => {
    const view = imaging.cellView('cell')!
    await view.showSlice(slice)
    view.present({ ...imaging.WHOLE_IMAGE, rotation: 0, mirrored: false, inverted: false, range: { lower: 0, upper: 255 } })
    const scale = 1 / imaging.pixelEdgeOnScreen('cell')! / reduction
    const width = Math.ceil(480 / reduction)
    const { canvas } = imaging.drawImage('cell', { width, height: 60, scale })!
    return Array.from(canvas.getContext('2d')!.getImageData(0, 30, width, 1).data).filter((_, at) => at % 4 === 0)
  }, [slice, reduction] as const)
  // A line may lie on two pixels of the picture.
  expect(greys.filter((grey, at) => grey > 10 && !(greys[at - 1]! > 10))).toHaveLength(LINES.length)
  const lines = (greys.reduce((sum, grey) => sum + grey) * reduction) / 240
  expect(Math.abs(lines - LINES.length)).toBeLessThan(0.33)
})

it('loses no column where pixels are higher than wide', async () => {
  const rows = await pixelByPixel({ slice: 2 })
  expect(rows).toHaveLength(2 * ROWS)
  expect([rows[0], rows.at(-1)]).toEqual([image[0], image.at(-1)])
})

it('is whole also where it has more pixels than graphics draw at once', async () => {
  const greys = await page.evaluate(async () => {
    const view = imaging.cellView('cell')!
    await view.showSlice(1)
    view.present({ ...imaging.WHOLE_IMAGE, rotation: 0, mirrored: false, inverted: false, range: { lower: 0, upper: 255 } })
    const { width, height } = imaging.sizeOnScreen('cell')!
    const scale = 18
    const { canvas, fromViewport } = imaging.drawImage('cell', { width: width * scale, height: height * scale, scale })!
    const context = canvas.getContext('2d')!
    return Array.from({ length: 46 }, (_, row) => {
      const [x, y] = view.placeOfPixel(30.5, row + 0.5)!
      const at = fromViewport.transformPoint({ x, y })
      return context.getImageData(at.x, at.y, 1, 1).data[0]!
    })
  })
  expect(greys).toEqual(image.map((row) => expect.closeTo(row[30]!, -0.5)))
})

it('shows as black what is no number, or far below all others', async () => {
  expect(await pixelByPixel({ slice: 3 })).toEqual([[100], [200]])
})

/** Emulates a display with so many pixels for each pixel of the page. */
async function onDisplay(deviceScaleFactor: number): Promise<void> {
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Emulation.setDeviceMetricsOverride', { width: 800, height: 600, deviceScaleFactor, mobile: false })
  await page.evaluate(async () => {
    imaging.resizeRenderingEngine()
    await imaging.cellView('cell')!.draw()
  })
}

it.each([1, 2])('is the picture on screen, on a display of scale %i', async (displayScale) => {
  await onDisplay(displayScale)
  const differing = await page.evaluate(async () => {
    const view = imaging.cellView('cell')!
    await view.showSlice(1)
    view.present({ rotation: 30, mirrored: true, inverted: false, zoom: 1.7, centre: [5, -3], range: { lower: 20, upper: 200 } })
    await view.draw()
    const { canvas } = imaging.drawImage('cell', { ...imaging.sizeOnScreen('cell')!, scale: 1 })!
    const [taken, shown] = [canvas, document.querySelector('canvas')!].map((each) => each.getContext('2d')!.getImageData(0, 0, each.width, each.height).data)
    return { pixels: taken!.length / 4, differing: taken!.filter((part, at) => part !== shown![at]).length }
  })
  expect(differing).toEqual({ pixels: WIDTH * HEIGHT * displayScale ** 2, differing: 0 })
})

it.each([[1, 1], [1, 2], [2, 0.5], [2, 1], [2, 2]])('puts drawings where they belong: display of scale %d, picture of scale %d', async (displayScale, scale) => {
  await onDisplay(displayScale)
  const colours = await page.evaluate(async (scale) => {
    const view = imaging.cellView('cell')!
    await view.showSlice(1)
    view.present({ ...imaging.WHOLE_IMAGE, rotation: 0, mirrored: false, range: { lower: 0, upper: 255 } })
    imaging.drawLength([10, 20, 0], [40, 20, 0])
    const { width, height } = imaging.sizeOnScreen('cell')!
    const { canvas, fromViewport } = imaging.drawImage('cell', { width: width * scale, height: height * scale, scale })!
    const context = canvas.getContext('2d')!
    context.setTransform(fromViewport)
    await imaging.drawSvg(context, imaging.annotationsPicture('cell', { tools: new Set(['Length']), features: false })!)
    // The centre of a pixel lies at half of the next one.
    return [9.5, 11.5, 39.5, 41.5].map((column) => {
      const [x, y] = view.placeOfPixel(column, 20.5)!
      const at = fromViewport.transformPoint({ x, y })
      const [red, green] = context.getImageData(at.x, at.y, 1, 1).data
      return Math.abs(red! - green!) > 50 ? 'line' : 'image'
    })
  }, scale)
  expect(colours).toEqual(['image', 'line', 'line', 'image'])
})

it('has no letter on a figure: the figure stands elsewhere than on screen, which stays as it is', async () => {
  const places = await page.evaluate(async () => {
    imaging.drawLength([10, 20, 0], [40, 20, 0])
    const placeIn = (svg: ParentNode) => new DOMMatrix(getComputedStyle(svg.querySelector('g[data-annotation-uid="line"]')!).transform)
    const layer = document.querySelector('.svg-layer')!
    const frame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
    await frame()
    const words = layer.querySelector('text')!.getBoundingClientRect()
    const before = placeIn(layer)
    const letter = { x: before.e + words.width / 2, y: before.f, width: 10, height: 16 }
    const picture = imaging.annotationsPicture('cell', { tools: new Set(['Length']), features: false, covers: [letter] })!
    document.body.append(picture)
    const { x, y, width, height } = picture.querySelector('text')!.getBBox()
    const { e, f } = placeIn(picture)
    picture.remove()
    await frame()
    const meets = e + x < letter.x + letter.width && e + x + width > letter.x && f + y < letter.y + letter.height && f + y + height > letter.y
    return { meets, isBackOnScreen: placeIn(layer).toString() === before.toString() }
  })
  expect(places).toEqual({ meets: false, isBackOnScreen: true })
})
