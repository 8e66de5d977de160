/** The planes that were not acquired are shown true to size. Where that is impossible, they are not offered. */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { makePhantom } from './dicom/make-phantom.ts'
import { chooseSeries } from './open-series.ts'
import { countRecoveries, crashGraphics, eventually, startProgram, type RunningProgram } from './start-program.ts'

/** The volume is a cube of 80 mm. */
const SLICES = 40
const SLICE_MM = 2
const SHAPE = { Rows: 40, Columns: 80, PixelSpacing: [2, 1], WindowCenter: 100, WindowWidth: 200 } as const
const SIDE_MM = 80
const BALL_MM = 40
const ROD_MM = 16
const DAMAGED = 5
const TILT_DEG = 15
const TILT = Math.tan((TILT_DEG * Math.PI) / 180)

type Point = readonly [x: number, y: number, z: number]

let program: RunningProgram
let page: Page

const imagesOf = (name: string, number: number, valueAt: (...point: Point) => number, tiltDeg = 0) =>
  makePhantom({ name, number, slices: SLICES, sliceMm: SLICE_MM, tiltDeg, image: SHAPE }, valueAt)

const isInBall = (point: Point) => Math.hypot(...point.map((place) => place - SIDE_MM / 2)) < BALL_MM / 2

const open = async (name: string) => {
  await chooseSeries(page, name)
  await page.locator('.ov-stack-viewport').click()
}
const planeChoice = (plane: string) => page.getByRole('radio', { name: new RegExp(`^${plane}`) })

/** The size in pixels of the part of the picture that is brighter than this grey. */
const brighterThan = (grey: number) =>
  page.evaluate((level) => {
    const canvas = document.querySelector<HTMLCanvasElement>('.ov-stack-viewport canvas')!
    const { data, width } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
    const places = Array.from({ length: data.length / 4 }, (_, place) => place).filter((place) => data[place * 4]! > level)
    const columns = places.map((place) => place % width)
    const [left, right] = [columns.reduce((a, b) => Math.min(a, b), width), columns.reduce((a, b) => Math.max(a, b), 0)]
    const [top, bottom] = [places[0]!, places.at(-1)!].map((place) => Math.floor(place / width)) as [number, number]
    return { width: right - left + 1, height: bottom - top + 1 }
  }, grey)

/** The size of the ball in mm, by that of the cube around it. */
async function sizeOfBall(): Promise<{ readonly width: number; readonly height: number }> {
  const [cube, ball] = [await brighterThan(60), await brighterThan(200)]
  return { width: (ball.width / cube.width) * SIDE_MM, height: (ball.height / cube.height) * SIDE_MM }
}

beforeAll(async () => {
  const ball = imagesOf('Ball', 1, (...point) => (isInBall(point) ? 200 : 80))
  ball[DAMAGED]![1] = ball[DAMAGED]![1].subarray(0, -40)
  const gap = imagesOf('Gap', 2, () => 80).filter((_, index) => index !== 20)
  const rod = imagesOf('Rod', 3, (x, y) => (Math.hypot(x - 40, y - 50) < ROD_MM / 2 ? 200 : 0), TILT_DEG)
  program = await startProgram({ files: Object.fromEntries([...ball, ...gap, ...rod]) })
  page = program.page
  await page.getByRole('slider', { name: 'Slice scroller' }).waitFor()
})

afterAll(() => program?.close())

it('shows a ball as round as it is in every plane, also where one image is damaged and after the graphics were lost', async () => {
  await open('Ball')
  const isRound = async () => {
    const { width, height } = await sizeOfBall()
    return Math.abs(width - BALL_MM) < 3 && Math.abs(height - BALL_MM) < 3
  }
  for (const plane of ['Sagittal', 'Coronal']) {
    await planeChoice(plane).click()
    await eventually(`a ball in the ${plane} plane`, isRound)
  }
  await page.getByText(`1 of ${SLICES} images in this series failed to load and are not shown.`).waitFor()

  const large = await brighterThan(200)
  await page.getByRole('button', { name: 'Zoom out (1.25×)' }).click()
  const before = await eventually('a smaller ball', async () => {
    const seen = await brighterThan(200)
    return seen.width < large.width * 0.9 ? seen : undefined
  })
  await crashGraphics(program)
  await eventually('the recovery', () => countRecoveries(program) > 0)
  await eventually('the same picture', async () => JSON.stringify(await brighterThan(200)) === JSON.stringify(before))
  expect(await planeChoice('Coronal').getAttribute('aria-checked')).toBe('true')
})

it('offers no planes of a series in which a slice is missing', async () => {
  await open('Gap')
  await page.getByRole('group', { name: 'Cine playback' }).waitFor()
  expect(await planeChoice('Sagittal').count()).toBe(0)
})

it('sets a series upright that was taken with a tilted gantry, when the user asks for it', async () => {
  await open('Rod')
  await planeChoice('Sagittal').click()
  await page.getByText('a gantry tilt of about 15°').waitFor()
  /** A leaning rod takes up more width. */
  const leansBy = async (slope: number) => {
    const { width, height } = await brighterThan(200)
    return Math.abs(width / height - (ROD_MM / SIDE_MM + slope)) < 0.05
  }
  const scale = page.locator('.ov-stack-viewport .svg-layer').getByText(/^\d+ cm$/)
  await eventually('the leaning rod', () => leansBy(TILT))
  expect(await scale.count()).toBe(0)
  await page.getByRole('button', { name: 'Correct tilt' }).click()
  await eventually('the upright rod', () => leansBy(0))
  await scale.waitFor()
  await page.getByRole('button', { name: 'Use original geometry' }).click()
  await eventually('the leaning rod', () => leansBy(TILT))
})
