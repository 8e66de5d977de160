/** An optical disc in a drive that needs 100 ms for each seek and reads 5 MB/s. */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { makeDicom } from './dicom/make-dicom.ts'
import { makeDicomdir } from './dicom/make-dicomdir.ts'
import { makeSeries } from './dicom/make-series.ts'
import { writeFiles } from './dicom/write-files.ts'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'

const SLICES = 80
/** Half a megabyte, which the drive reads in a tenth of a second. */
const PIXELS = Buffer.alloc(512 * 512 * 2, 'pixels')
const nameOf = (series: string, slice: number) => `${series}/IM${String(slice).padStart(3, '0')}`

let folder: string
let disc: string
let userData: string
let program: RunningProgram | undefined

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-disc-'))
  disc = path.join(folder, 'disc')
  userData = path.join(folder, 'data')
  const files = ['A', 'B'].flatMap((series, index) =>
    makeSeries(
      { slices: SLICES },
      { Rows: 512, Columns: 512, PixelData: PIXELS, SeriesNumber: index + 1, SeriesDescription: `Series ${series}` },
    ).map((attributes, place) => ({ path: nameOf(series, place + 1), attributes })),
  )
  const images = files.map(({ path: file, attributes }) => [file, makeDicom(attributes)])
  // Stands for a copy that a killed run has left behind.
  await writeFiles(userData, { 'cd-cache/s-1-x/0': 'image of a patient' })
  await writeFiles(disc, { DICOMDIR: makeDicomdir(files), ...Object.fromEntries(images) })
})
afterEach(async () => {
  await program?.close()
  await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
})

/** The files in the order in which the drive has read them. */
async function readFiles(): Promise<string[]> {
  const logs = path.join(userData, 'logs/cd-perf')
  const [log = ''] = await readdir(logs).catch(() => [])
  // The last line may not be there to its end yet.
  const lines = log ? (await readFile(path.join(logs, log), 'utf8')).split('\n').slice(0, -1) : []
  const entries = lines.map((line) => JSON.parse(line) as { event: string; src: string; file: string })
  return entries.filter(({ event, src }) => event === 'readEnd' && src === 'cd').map(({ file }) => path.relative(disc, file))
}

it('shows what the user asks for while the disc is still being read, without moving the drive to and fro', async () => {
  program = await startProgram({ path: disc, userData, env: { ORVELLE_TEST_DISC: disc, ORVELLE_DISC_LOG: '1' } })
  const { page } = program
  const scrollBar = page.getByRole('slider', { name: 'Slice scroller' })
  /** Waits for the slice, and until then the disc must not have been read to its end. */
  const showsEarly = async (series: string, slice: number) => {
    await page.getByText(`${series} · ${slice}/${SLICES}`).waitFor()
    expect((await readFiles()).length).toBeLessThan(2 * SLICES)
  }
  await showsEarly('Series A', 1)

  await page.getByRole('treeitem', { name: /Series B/ }).click()
  await showsEarly('Series B', 1)

  const track = (await scrollBar.boundingBox())!
  // So far down that even a slow machine gets there before the drive does.
  await page.mouse.click(track.x + track.width / 2, track.y + track.height * 0.75)
  const slice = await eventually('the jump', async () => {
    const at = Number(await scrollBar.getAttribute('aria-valuenow'))
    return at > SLICES / 2 ? at : undefined
  })
  await showsEarly('Series B', slice)

  let files: readonly string[] = []
  const jumps = await eventually('the slices before', async () => {
    files = await readFiles()
    const found = files.filter((file, index) => index > 0 && file !== nameAfter(files[index - 1]!))
    return found.length > 2 ? found.slice(0, 3) : undefined
  })
  // On a slow machine the jump comes later, when some of the slices before it have been read already.
  const unread = files.slice(0, files.indexOf(nameOf('B', slice))).filter((file) => file.startsWith('B')).length + 1
  // The drive jumps to the other series, then to the slice that the user has jumped to, and from the end of the series back to
  // the slices before that.
  expect(jumps).toEqual([nameOf('B', 1), nameOf('B', slice), nameOf('B', Math.max(slice - 20, unread))])

  const copies = () => readdir(path.join(userData, 'cd-cache'))
  expect(await copies()).toEqual([expect.stringMatching(/^s-\d+-/)])
  await program.close()
  expect(await copies()).toEqual([])
})

it('says how far each series and the whole disc are, how long that will take, and stops when asked', async () => {
  program = await startProgram({ path: disc, userData, env: { ORVELLE_TEST_DISC: disc } })
  const { page } = program
  const foot = page.getByRole('contentinfo')
  const whole = foot.getByRole('progressbar')
  // Here the figures have no room beside the bar.
  await page.setViewportSize({ width: 1024, height: 700 })
  await whole.hover()
  const files = page.getByRole('tooltip').getByText(/\d+ \/ \d+ files/)
  const before = await files.innerText()
  await expect.poll(() => files.innerText()).not.toBe(before)
  const series = page.getByRole('treeitem', { name: /Series A/ }).getByRole('progressbar', { name: 'Loading slices' })
  await expect.poll(async () => Number(await series.getAttribute('aria-valuenow'))).toBeGreaterThan(5)
  expect(await series.getAttribute('aria-valuemax')).toBe(String(SLICES))
  await page.getByRole('complementary', { name: 'Studies' }).getByText(/About .* left/).first().waitFor()
  await foot.getByRole('button', { name: 'Cancel' }).click()
  await whole.waitFor({ state: 'detached' })
})

function nameAfter(file: string): string {
  const [series = '', name = ''] = file.split('/')
  return nameOf(series, Number(name.slice(2)) + 1)
}
