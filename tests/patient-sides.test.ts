/** The letters at the edges of an image say where the patient's left is, however the image was taken or turned, on screen and in pictures. */
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { makeDicom, type Attributes } from './dicom/make-dicom.ts'
import { makeSeries } from './dicom/make-series.ts'
import { canvasWith } from './saved-picture.ts'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'
import { whiteSpots } from './white-spots.ts'

const SIDE = 64
const EDGES = ['left', 'right', 'top', 'bottom'] as const

/** Series by what their files say, each with the directions in which its rows and its columns lead. */
const SERIES: readonly (readonly [name: string, says: Attributes, row: Vector3, column: Vector3])[] = [
  ['Usual', {}, [1, 0, 0], [0, 1, 0]],
  ['From behind', { ImageOrientationPatient: [-1, 0, 0, 0, 0, -1] }, [-1, 0, 0], [0, 0, -1]],
  ['On the side', { ImageOrientationPatient: [0, 1, 0, -1, 0, 0] }, [0, 1, 0], [-1, 0, 0]],
  ['Radiograph', { ImagePositionPatient: undefined, ImageOrientationPatient: undefined, '00200020:CS': 'R\\F' }, [-1, 0, 0], [0, 0, -1]],
  ['Silent', { ImagePositionPatient: undefined, ImageOrientationPatient: undefined }, [1, 0, 0], [0, 1, 0]],
]

/** A white spot in the left half of the body. */
const spot = (row: Vector3, column: Vector3) => (x: number, y: number) => {
  const [across, down] = [x - SIDE / 2, y - SIDE / 2]
  const [toLeft, toBack, toHead] = [0, 1, 2].map((axis) => across * row[axis]! + down * column[axis]!) as unknown as Vector3
  return Math.hypot(toLeft - 20, toBack, toHead) < 5 ? 255 : 60
}

let program: RunningProgram
let page: Page

beforeAll(async () => {
  const common = { Rows: SIDE, Columns: SIDE, WindowCenter: 128, WindowWidth: 256 }
  const files = SERIES.flatMap(([SeriesDescription, says, row, column], index) =>
    makeSeries({ slices: 1 }, { ...common, ...says, SeriesDescription, SeriesNumber: index + 1 }).map((image) => [SeriesDescription, makeDicom(image, { pixel: spot(row, column) })] as const))
  const lying = { ...common, ImageOrientationPatient: [0, 1, 0, -1, 0, 0], SeriesDescription: 'Heart', SeriesNumber: 9 }
  const heart = makeSeries({ slices: 2, phases: 2 }, lying).map((image, index) => [`PH${index}`, makeDicom(image, { pixel: () => 60 })] as const)
  program = await startProgram({ files: Object.fromEntries([...files, ...heart]) })
  page = program.page
  await page.getByText('Patients: 1').waitFor()
})

afterAll(() => program?.close())

const letters = async () => {
  const found = await page.locator('[data-edge]').evaluateAll((all) => all.map((letter) => [letter.getAttribute('data-edge'), letter.textContent] as const))
  return Object.fromEntries(found) as Partial<Record<(typeof EDGES)[number], string>>
}

/** The edge to which a place is nearest, from the middle of a picture. */
const edgeAt = (x: number, y: number) => (Math.abs(x) > Math.abs(y) ? (x < 0 ? 'left' : 'right') : y < 0 ? 'top' : 'bottom')

const spotEdge = async () => {
  const canvas = page.locator('.ov-stack-viewport canvas')
  const [found] = await whiteSpots(canvas)
  const { width, height } = (await canvas.boundingBox())!
  return found && edgeAt(found.x - width / 2, found.y - height / 2)
}

const choose = async (name: string) => {
  await page.getByText(new RegExp(`^#\\d ${name}$`)).click()
  await page.getByText(`CT · ${name} ·`).waitFor()
}

const turn = async (name: string) => {
  const button = page.getByRole('button', { name, exact: true })
  if (!(await button.isVisible())) await page.getByRole('button', { name: 'Image', exact: true }).click()
  await button.click()
}

it.each(SERIES.slice(0, -1))('%s', async (name) => {
  await choose(name)
  const seen = new Set<string>()
  for (const way of ['', 'Flip horizontal', 'Rotate 90° CW', 'Flip vertical']) {
    if (way) await turn(way)
    const left = await eventually(`the patient's left after "${way}"`, async () => {
      const edge = await spotEdge()
      return edge && (await letters())[edge] === 'L' ? edge : undefined
    })
    expect(Object.values(await letters()).filter((each) => each === 'L')).toHaveLength(1)
    seen.add(left)
  }
  expect(seen.size).toBeGreaterThan(1)
})

it('says nothing where the file does not', async () => {
  await choose('Silent')
  await eventually('the image', spotEdge)
  expect(await letters()).toEqual({})
})

/** Reads the letter at each edge of a picture by comparing it with all that it may be. */
const readPicture = async (picture: Buffer) =>
  (await canvasWith(page, picture)).evaluate((canvas, edges) => {
    const { width, height } = canvas
    const context = canvas.getContext('2d')!
    const whiteIn = ({ data }: ImageData) => Array.from({ length: data.length / 4 }, (_, at) => data[at * 4]! > 127)
    /** The white pixels within a part of the picture, from the first row and column that have any. */
    const shapeIn = (from: Pick<CanvasRenderingContext2D, 'getImageData'>, x: number, y: number, across: number, down: number) => {
      const white = whiteIn(from.getImageData(x, y, across, down)).flatMap((isWhite, at) => (isWhite ? [[at % across, Math.floor(at / across)] as const] : []))
      const [left, top] = [0, 1].map((axis) => Math.min(...white.map((place) => place[axis]!)))
      return new Set(white.map(([column, row]) => `${column - left!} ${row - top!}`))
    }
    const size = Math.max(12, Math.round(width / 90))
    const shapes = ['L', 'R', 'A', 'P', 'S', 'I'].map((letter) => {
      const own = new OffscreenCanvas(size * 2, size * 2).getContext('2d', { alpha: false })!
      own.font = `600 ${size}px system-ui, sans-serif`
      own.fillStyle = '#fff'
      own.fillText(letter, size / 2, size * 1.5)
      return [letter, shapeIn(own, 0, 0, size * 2, size * 2)] as const
    })
    const band = size * 2
    const places = { left: [0, height / 2 - size], right: [width - band, height / 2 - size], top: [width / 2 - size, 0], bottom: [width / 2 - size, height - 17 - band] }
    const found = edges.map((edge) => {
      const [x, y] = places[edge].map(Math.round) as [number, number]
      const shape = shapeIn(context, x, y, band, band)
      const pixels = [...shape].map((place) => place.split(' ').map(Number) as [number, number])
      /** In the picture a letter may lie between two pixels. */
      const likeness = (other: ReadonlySet<string>) =>
        Math.max(...[-1, 0, 1].flatMap((right) => [-1, 0, 1].map((down) =>
          pixels.filter(([column, row]) => other.has(`${column + right} ${row + down}`)).length))) / Math.max(shape.size, other.size)
      return [edge, shapes.toSorted(([, a], [, b]) => likeness(b) - likeness(a))[0]![0]] as const
    })
    return Object.fromEntries(found)
  }, EDGES)

it('stands in an anonymous picture as on screen', async () => {
  await choose('On the side')
  const file = path.join(program.userData, 'picture.png')
  await program.answerDialog(file)
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('checkbox', { name: /^Anonymize/ }).check()
  await dialog.getByRole('button', { name: 'Export', exact: true }).click()
  const picture = await eventually('the picture', async () => ((await page.getByRole('dialog').count()) === 0 ? readFile(file).catch(() => undefined) : undefined))
  expect(await readPicture(picture)).toEqual(await letters())
})

it('tells left from right in small cells, whatever else is written there', async () => {
  const cell = page.getByRole('region', { name: 'Viewport 1' })
  await page.getByText('Heart - Phase 2/2').click()
  for (const [layout, width] of [['Four-up grid', 960], ['Four-up grid', 800], ['Three viewports side by side', 960]] as const) {
    await page.setViewportSize({ width, height: 640 })
    await page.getByRole('button', { name: layout }).click()
    await cell.getByText(/Phase 2 \/ 2$/).first().waitFor()
    await eventually('the value under the pointer', async () => {
      await cell.locator('.ov-stack-viewport').hover()
      return cell.getByText(/Raw 60/).isVisible()
    })
    const inSight = await cell.evaluate((region) => {
      const letters = [...region.querySelectorAll('[data-edge]')]
      const texts = [...region.querySelectorAll('span')].filter((text) => text.textContent && !letters.includes(text)).map((text) => text.getBoundingClientRect())
      const isFree = (letter: Element) => {
        const { left, right, top, bottom } = letter.getBoundingClientRect()
        return !texts.some((text) => text.left < right && text.right > left && text.top < bottom && text.bottom > top)
      }
      return letters.filter(isFree).map(({ textContent }) => textContent)
    })
    expect(inSight.filter((side) => side === 'L' || side === 'R'), `${layout}, ${width} px`).not.toEqual([])
  }
})
