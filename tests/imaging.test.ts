/** The right greys for all kinds of images, and the way back after damaged files, silent decoders and lost graphics. */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, it } from 'vitest'
import { makeDicom, type Attributes } from './dicom/make-dicom.ts'
import { frameAttributes } from './dicom/make-enhanced.ts'
import { makeSeries } from './dicom/make-series.ts'
import { fillCells, tapKey } from './open-series.ts'
import { countRecoveries, crashGraphics, eventually, startProgram, type RunningProgram } from './start-program.ts'

const SLICES = 12
const DAMAGED = 4

let program: RunningProgram
let page: Page

const sliceOnBar = async () => Number(await page.getByRole('slider', { name: 'Slice scroller' }).getAttribute('aria-valuenow'))

/** Chooses the series with the number 1. During a scan, 10 may be listed before it. */
const chooseFirst = () => page.getByText(/^#1 /).click()

/** The grey in the middle of the cell, or undefined while it shows no picture. */
const greyOnScreen = () =>
  page.evaluate(() => {
    const canvas = document.querySelector<HTMLCanvasElement>('.ov-stack-viewport canvas')
    return canvas?.getContext('2d')?.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data[0]
  })

const ofAllFrames = { RescaleIntercept: -1024, RescaleSlope: 1, WindowCenter: 100, WindowWidth: 200 }
const greyTable = Uint8Array.from([0, 0, 0, 0x80, 0xff, 0xff])
/** Three bytes of colour, and one that makes the length even. */
const odd = Uint8Array.of(0, 90, 255, 0)
/** Images whose pixels all have the same value, and the grey in which their file asks to be shown. */
const ALIKE: readonly (readonly [name: string, value: number, more: Attributes, grey: number])[] = [
  // Graphics that keep only 11 bits of a pixel would show 194.
  ['Brightest', 65_535, { WindowCenter: 65_400, WindowWidth: 400 }, 214],
  ['Soft curve', 125, { WindowCenter: 100, WindowWidth: 100, '00281056:CS': 'SIGMOID' }, 186],
  ['Below zero', 1, { PixelRepresentation: 1, WindowCenter: 0, WindowWidth: 4 }, 191],
  ['Colours', 1, {
    PhotometricInterpretation: 'PALETTE COLOR', BitsAllocated: 8, '00281101:US': [3, 0, 8], '00281102:US': [3, 0, 8], '00281103:US': [3, 0, 8],
    '00281201:OW': odd, '00281202:OW': odd, '00281203:OW': odd,
  }, 90],
  ['Enhanced', 1124, { NumberOfFrames: 1, ...frameAttributes(ofAllFrames, [{ ImagePositionPatient: [0, 0, 0] }]) }, 128],
  ['Table of greys', 1, { '00283010:SQ': [{ '00283002:US': [3, 0, 16], '00283006:OW': greyTable }] }, 128],
]

/** Images of one series whose pixels all have the value 1, and the grey of each. */
const MIXED: readonly (readonly [more: Attributes, grey: number])[] = [
  [{}, 1],
  [{ PhotometricInterpretation: 'MONOCHROME1' }, 254],
  [{ '00281056:CS': 'SIGMOID' }, 31],
  [{}, 1],
  [ALIKE.find(([name]) => name === 'Colours')![2], 90],
  [{}, 1],
]

beforeAll(async () => {
  const files = makeSeries({ slices: SLICES }, { WindowCenter: 100, WindowWidth: 200 }).map((attributes, index) => {
    const whole = makeDicom(attributes, { transferSyntax: index === 0 ? 'deflated' : 'explicit', pixel: () => 20 + index * 10 })
    // Some writers put a checksum behind the deflated stream. Each browser and each Node refuses it at another moment.
    if (index === 0) return ['IM1', Buffer.concat([whole, Buffer.alloc(8, 7)])]
    return [`IM${index + 1}`, index === DAMAGED ? whole.subarray(0, -40) : whole]
  })
  const alike = ALIKE.map(([name, value, more], index) => [
    name, makeDicom({ SeriesNumber: index + 2, SeriesDescription: name, ...more }, { pixel: () => value }),
  ])
  const head = makeSeries({ slices: 3 }, { Modality: 'MR', SeriesNumber: 9, SeriesDescription: 'No window' }).map((attributes, index) => [
    `MR${index}`, makeDicom(attributes, { pixel: (x) => x * [1, 20, 3][index]! }),
  ])
  const mixed = makeSeries({ slices: MIXED.length }, { SeriesNumber: 11, SeriesDescription: 'All kinds', WindowCenter: 100, WindowWidth: 200 }).map((attributes, index) => [
    `MIX${index}`, makeDicom({ ...attributes, ...MIXED[index]![0] }, { pixel: () => 1 }),
  ])
  const single = makeDicom({ SeriesNumber: 10, SeriesDescription: 'Late', WindowCenter: 100, WindowWidth: 200 }, { pixel: () => 100 })
  program = await startProgram({ files: Object.fromEntries([...files, ...alike, ...head, ...mixed, ['LATE', single]]) })
  page = program.page
  // Which series a scan shows by itself depends on the file that it reads first.
  await chooseFirst()
  await page.getByRole('slider', { name: 'Slice scroller' }).waitFor()
})

afterAll(() => program?.close())

const greyOfSlice = (slice: number) => ((20 + (slice - 1) * 10) / 200) * 255
const shows = (slice: number) =>
  eventually(`slice ${slice}`, async () => Math.abs(((await greyOnScreen()) ?? 0) - greyOfSlice(slice)) < 3 && (await sliceOnBar()) === slice)

it('begins with the first slice, a deflated file that is found late, and passes over a damaged one, which it counts', async () => {
  await shows(1)
  await page.getByText(`1 of ${SLICES} images in this series failed to load and are not shown.`).waitFor()
})

it.each(ALIKE)('shows the grey that a file asks for: %s', async (name, _value, _more, grey) => {
  await page.getByText(name).first().click()
  await eventually(`the grey ${grey}`, async () => Math.abs(((await greyOnScreen()) ?? 0) - grey) < 3)
})

it('shows each image of a series in its own way, whatever the one before it was', async () => {
  await page.getByText('All kinds').first().click()
  await page.getByText(`1 / ${MIXED.length}`, { exact: true }).waitFor()
  await page.locator('.ov-stack-viewport').click()
  for (const [index, [, grey]] of MIXED.entries()) {
    if (index > 0) await tapKey(page, 'ArrowDown')
    await eventually(`the grey ${grey} of slice ${index + 1}`, async () => (await sliceOnBar()) === index + 1 && Math.abs(((await greyOnScreen()) ?? 0) - grey) < 3)
  }
  await chooseFirst()
})

it('gives a series without windows one that fits its middle, for all of its slices', async () => {
  await page.getByText('No window').first().click()
  const window = page.getByText('WL: 70 · WW: 140')
  await window.waitFor()
  await page.locator('.ov-stack-viewport').click()
  for (const slice of [2, 3]) {
    await tapKey(page, 'ArrowDown')
    await eventually(`slice ${slice}`, async () => (await sliceOnBar()) === slice)
    await window.waitFor()
  }
  await chooseFirst()
})

it('says that no decoder has finished an image, which can be tried again', async () => {
  await page.evaluate(() => {
    const { postMessage } = Worker.prototype
    const { setTimeout } = window
    // The decoders no longer answer. The program's long time limits are shortened, but new decoders still get 5 s to start.
    Worker.prototype.postMessage = () => {}
    window.setTimeout = ((run: TimerHandler, ms = 0, ...more: unknown[]) => setTimeout(run, ms > 5000 ? ms / 20 : ms, ...more)) as typeof setTimeout
    addEventListener('decoders-speak', () => {
      Worker.prototype.postMessage = postMessage
      window.setTimeout = setTimeout
    }, { once: true })
  })
  await page.getByText('Late').first().click()
  await page.getByRole('alert').getByText('could not be decoded in time').waitFor()
  await page.evaluate(() => dispatchEvent(new Event('decoders-speak')))
  await page.getByRole('button', { name: 'Try again' }).click()
  await eventually('the image', async () => Math.abs(((await greyOnScreen()) ?? 0) - 128) < 3)
  await chooseFirst()
})

it('draws again on the same slice after the graphics process has crashed, also for the third time', async () => {
  await page.locator('.ov-stack-viewport').click()
  await page.keyboard.press('End')
  await shows(SLICES)

  for (const crash of [1, 2, 3]) {
    await crashGraphics(program)
    await eventually('the recovery', () => countRecoveries(program) === crash)
    await shows(SLICES + 1 - crash)
    await tapKey(page, 'ArrowUp')
    await shows(SLICES - crash)
  }
})

it('draws in every cell again where the graphics are lost once more just before', async () => {
  await page.getByRole('toolbar', { name: 'Viewport layout' }).getByRole('button', { name: 'Four-up grid' }).click()
  const shown = ALIKE.slice(0, 4)
  await fillCells(page, shown.map(([name]) => name))
  const areShown = () => eventually('all images', async () => {
    const greys = await page.locator('.ov-stack-viewport canvas').evaluateAll((canvases) => (canvases as HTMLCanvasElement[]).map((canvas) =>
      canvas.getContext('2d')!.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data[0]!))
    return shown.every(([, , , grey], cell) => Math.abs(greys[cell]! - grey) < 3)
  })
  await areShown()
  await page.evaluate(() => addEventListener('orvelle:webgl-recovery-reset', () => {
    const { getContext } = HTMLCanvasElement.prototype
    // The browser notices only at this call that its graphics process has gone, and starts it for the next one.
    HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, ...asked: Parameters<typeof getContext>) {
      // The program may try before, without options, whether there are graphics at all.
      if (asked[0] !== 'webgl2' || asked.length < 2) return getContext.apply(this, asked)
      HTMLCanvasElement.prototype.getContext = getContext
      return null
    } as typeof getContext
  }, { once: true }))
  const before = countRecoveries(program)
  await crashGraphics(program)
  await eventually('the second recovery', () => countRecoveries(program) === before + 2)
  await areShown()
})
