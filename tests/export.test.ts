/** Exports hold each slice once and as it is on screen, and no name of the patient when the user wants none. */
import { mkdir, mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { buffer } from 'node:stream/consumers'
import { ALL_FORMATS, BufferSource, EncodedPacketSink, Input } from 'mediabunny'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { fromBufferPromise } from 'yauzl'
import { completeAttributes, makeDicom } from './dicom/make-dicom.ts'
import { marks, presentationState, shape, textAt, window } from './dicom/make-presentation.ts'
import { makeSeries } from './dicom/make-series.ts'
import { writeFiles } from './dicom/write-files.ts'
import { nextCopy } from './next-copy.ts'
import { chooseSeries, tapKey } from './open-series.ts'
import { canvasWith } from './saved-picture.ts'
import { clickLast, crashGraphics, eventually, LARGER_SCREEN, startProgram, type RunningProgram } from './start-program.ts'

const SLICES = 12
/** At which a series plays that says nothing of it. */
const FPS = 10
const SHOWN = 3
/** The slices to which a saved presentation state applies: it marks them and gives them a window twice as wide. */
const SAVED = [SHOWN, 7]
const greyOf = (slice: number) => 10 + slice * 20

let folder: string
let target: string
let program: RunningProgram
let page: Page

const slice = async () => Number(await page.getByRole('slider', { name: 'Slice scroller' }).getAttribute('aria-valuenow'))
const sessionFolders = async () => (await readdir(path.join(folder, 'temp'))).filter((name) => name.startsWith('orvelle-export-'))

/** Exports with these settings in the dialog. */
async function exportWith(choices: Readonly<Record<string, string | boolean>>): Promise<void> {
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  const dialog = page.getByRole('dialog')
  for (const [name, choice] of Object.entries(choices)) {
    if (typeof choice === 'boolean') await dialog.getByRole('checkbox', { name }).setChecked(choice)
    else {
      await dialog.getByRole('combobox', { name }).click()
      await page.getByRole('option', { name: choice }).click()
    }
  }
  await dialog.getByRole('button', { name: 'Export', exact: true }).click()
}

const openDialogs = () => page.locator('dialog[open]')

const saved = (name: string) =>
  eventually(name, async () => {
    const isThere = (await readdir(target)).includes(name) && (await openDialogs().count()) === 0
    return isThere ? readFile(path.join(target, name)) : undefined
  })

/** Measures a picture: its size, some of its greys, and what others have drawn on it. A written name stands at its foot. */
const inspect = async (image: Buffer) =>
  (await canvasWith(page, image)).evaluate((canvas) => {
    const { width, height } = canvas
    const context = canvas.getContext('2d')!
    const greyAt = (x: number, y: number) => context.getImageData(width * x, height * y, 1, 1).data[0]!
    const { data } = context.getImageData(0, 0, width, height)
    const has = (isMeant: (red: number, green: number, blue: number) => boolean, [from, to]: readonly [number, number]) => {
      const part = data.subarray(Math.floor(height * from) * width * 4, Math.floor(height * to) * width * 4)
      return part.some((red, at) => at % 4 === 0 && isMeant(red, part[at + 1]!, part[at + 2]!))
    }
    const isMark = (red: number, _: number, blue: number) => red - blue > 80
    const drawn = [
      ...(has(isMark, [0, 0.85]) ? ['mark'] : []),
      ...(has(isMark, [0.85, 1]) ? ['name'] : []),
      ...(has((red, green, blue) => green - Math.max(red, blue) > 60, [0, 1]) ? ['overlay'] : []),
    ]
    return { drawn, width, height, middle: greyAt(0.5, 0.5), quarters: [greyAt(0.25, 0.25), greyAt(0.75, 0.25), greyAt(0.25, 0.75), greyAt(0.75, 0.75)] }
  })

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-saving-test-'))
  target = path.join(folder, 'target')
  for (const name of ['target', 'temp']) await mkdir(path.join(folder, name))
  const patient = { PatientName: 'Secret^Jane', PatientID: 'ID4711', InstitutionName: 'Hidden Clinic', AccessionNumber: 'ACC99', WindowCenter: 128, WindowWidth: 256 }
  const images = (number: number, slices: number) =>
    makeSeries({ slices }, { ...patient, Rows: 32, Columns: 32, SeriesNumber: number, SeriesDescription: `Head ${number} of Secret Jane` })
  const overlay = { '60000010:US': 2, '60000011:US': 8, '60000050:SS': [2, 2], '60003000:OW': Uint8Array.of(255, 255) }
  const filesOf = (number: number, slices: number, pixel: (index: number) => number) =>
    images(number, slices).map((attributes, index) => [`S${number}I${index + 1}`, makeDicom({ ...attributes, ...overlay }, { pixel: () => pixel(index) })] as const)
  const cut = filesOf(3, 2, () => 240).map(([name, file], index) => [name, index === 1 ? file.subarray(0, -40) : file] as const)
  const marked = images(1, SLICES).map(completeAttributes).filter((_, index) => SAVED.includes(index + 1)) as Parameters<typeof presentationState>[0]
  const saved = { ...patient, SeriesNumber: 8, ...window(128, 512), ...marks([shape('CIRCLE', [16, 16, 16, 26])], [textAt('Jane', [12, 30.5])]) }
  const clips = [[50, 1000], [250, 9000]].map(([FrameTime, value], index) => [
    `CLIP${index + 1}`,
    makeDicom(
      { ...patient, Rows: 32, Columns: 32, Modality: 'XA', SeriesNumber: 4, SeriesDescription: 'Clips', InstanceNumber: index + 1, NumberOfFrames: 3, FrameTime, WindowCenter: value, WindowWidth: 500 },
      { pixel: () => value! },
    ),
  ])
  await writeFiles(path.join(folder, 'study'), {
    ...Object.fromEntries(clips),
    ...Object.fromEntries([...filesOf(1, SLICES, (index) => greyOf(index + 1)), ...filesOf(2, 2, () => 60), ...cut]),
    PR: makeDicom(presentationState(marked, saved)),
  })
  program = await startProgram({ path: path.join(folder, 'study'), env: { ...LARGER_SCREEN, TMPDIR: path.join(folder, 'temp') } })
  page = program.page
  await page.getByText('Patients: 1').waitFor()
  await page.getByText(/^#1 /).click()
  await page.getByRole('region', { name: 'Viewport' }).getByText(`1 / ${SLICES}`, { exact: true }).waitFor()
})

afterAll(async () => {
  await program?.close()
  await rm(folder, { recursive: true, force: true })
})

beforeEach(async () => {
  await page.locator('.ov-stack-viewport').first().click()
  await page.keyboard.press('Home')
  await tapKey(page, 'ArrowDown', SHOWN - 1)
  await eventually('the slice', async () => (await slice()) === SHOWN)
})

/** The names in an archive, the greys of its pictures and all texts in it. */
async function unpack(archive: Buffer) {
  const zip = await fromBufferPromise(archive)
  const names: string[] = []
  const greys: number[] = []
  const drawn: string[] = []
  let bytes = archive.toString('latin1')
  for await (const entry of zip.eachEntry()) {
    const image = await buffer(await zip.openReadStreamPromise(entry))
    names.push(entry.fileName)
    const picture = await inspect(image)
    greys.push(picture.middle)
    drawn.push(picture.drawn.join(' '))
    bytes += image.toString('latin1')
  }
  return { names, greys, drawn, bytes }
}

const numbers = Array.from({ length: SLICES }, (_, index) => index + 1)
const near = (wanted: number, tolerance = 1) => expect.toSatisfy((grey: number) => Math.abs(grey - wanted) <= tolerance)

it('packs all slices, each as it is and none with a name, and leaves the cell as it was', async () => {
  await program.answerDialog(path.join(target, 'series.zip'))
  await exportWith({ 'Export type': 'All slices in this series (ZIP)', Anonymize: true })
  const { names, greys, bytes } = await unpack(await saved('series.zip'))
  expect(names).toEqual(numbers.map((number) => `slice_${String(number).padStart(4, '0')}.png`))
  expect(greys).toEqual(numbers.map((number) => near(greyOf(number))))
  const asked = program.output().split('\n').findLast((line) => line.startsWith('[dialog]'))
  expect(asked).toContain('"defaultPath":"CT_series.zip"')
  expect(bytes + asked!.replace(target, '')).not.toMatch(/secret|jane|4711|hidden|acc99|20240105|study/i)
  expect([await slice(), await sessionFolders()]).toEqual([SHOWN, []])
})

const base64 = (bytes: AllowSharedBufferSource) => Buffer.from(bytes as Uint8Array).toString('base64')

/** Every frame of a film, with the time for which it is shown. */
async function play(film: Buffer) {
  const track = await new Input({ source: new BufferSource(film), formats: ALL_FORMATS }).getPrimaryVideoTrack()
  const { codec, description, colorSpace } = (await track!.getDecoderConfig())!
  const packets = []
  for await (const { data, type, timestamp, duration } of new EncodedPacketSink(track!).packets()) packets.push({ data: base64(data), type, timestamp, duration })
  const greys = await page.evaluate(
    async ({ codec, description, packets }) => {
      const bytesOf = (text: string) => Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0))
      const found: number[] = []
      const decoder = new VideoDecoder({
        output(frame) {
          const context = new OffscreenCanvas(frame.displayWidth, frame.displayHeight).getContext('2d')!
          context.drawImage(frame, 0, 0)
          found.push(context.getImageData(frame.displayWidth / 2, frame.displayHeight / 2, 1, 1).data[0]!)
          frame.close()
        },
        error: console.error,
      })
      decoder.configure({ codec, ...(description && { description: bytesOf(description) }) })
      for (const { data, type, timestamp } of packets) decoder.decode(new EncodedVideoChunk({ data: bytesOf(data), type, timestamp: timestamp * 1e6 }))
      await decoder.flush()
      return found
    },
    { codec, description: description && base64(description), packets },
  )
  return { greys, times: packets.map(({ timestamp, duration }) => [timestamp, duration]), isFullRange: colorSpace?.fullRange }
}

it.each([['mp4', 'MP4 (H.264)'], ['webm', 'WebM (recommended)']])('makes a %s of all slices, each once and for its time', async (ending, format) => {
  await program.answerDialog(path.join(target, `series.${ending}`))
  await exportWith({ 'Export type': 'All slices in this series (video)', 'Video format': format, 'Include overlays': false, 'Include scale bar': false })
  const { greys, times, isFullRange } = await play(await saved(`series.${ending}`))
  expect(isFullRange).toBe(false)
  expect(times).toEqual(numbers.map((number) => [expect.closeTo((number - 1) / FPS, 2), expect.closeTo(1 / FPS, 2)]))
  expect(greys).toEqual(numbers.map((number) => near(greyOf(number), 4)))
  expect([await slice(), await sessionFolders()]).toEqual([SHOWN, []])
})

it('makes a film of clips in which each runs at its own rate and is seen in its own window', async () => {
  await chooseSeries(page, 'Clips', 'XA')
  await program.answerDialog(path.join(target, 'clips.mp4'))
  await exportWith({ 'Export type': 'All slices in this series (video)', 'Video format': 'MP4 (H.264)', 'Include overlays': false, 'Include scale bar': false })
  const { greys, times } = await play(await saved('clips.mp4'))
  expect(times.map(([, duration]) => duration)).toEqual([0.05, 0.05, 0.05, 0.25, 0.25, 0.25].map((duration) => expect.closeTo(duration, 2)))
  expect(greys).toEqual(greys.map(() => near(128, 4)))
  await chooseSeries(page, 'Head 1 of Secret Jane')
})

it.each([
  ['with all that is written on them', false, 'overlay', 'mark name overlay'],
  ['without what may name the patient', true, '', 'mark'],
])('shows those slices as somebody has saved them of which he has said something, %s', async (_, isAnonymous, usual, marked) => {
  const box = page.getByLabel('Show saved marks (presentation state)')
  await page.getByRole('button', { name: 'Show details panel' }).click()
  await box.check()
  const file = `saved-${isAnonymous}.zip`
  await program.answerDialog(path.join(target, file))
  await exportWith({ 'Export type': 'All slices in this series (ZIP)', Anonymize: isAnonymous, 'Include overlays': false, 'Include scale bar': false })
  const { greys, drawn } = await unpack(await saved(file))
  const isSaved = (number: number) => SAVED.includes(number)
  expect(greys).toEqual(numbers.map((number) => near(isSaved(number) ? 64 + greyOf(number) / 2 : greyOf(number))))
  expect(drawn).toEqual(numbers.map((number) => (isSaved(number) ? marked : usual)))
  expect(await box.isChecked()).toBe(true)
  await box.uncheck()
  await page.getByRole('button', { name: 'Hide details panel' }).click()
})

it('loses no slice when the graphics process crashes', async () => {
  await exportWith({ 'Export type': 'All slices in this series (ZIP)' })
  await page.getByText(/^Capturing slice/).waitFor()
  await crashGraphics(program)
  await program.answerDialog(path.join(target, 'crash.zip'))
  const { greys } = await unpack(await saved('crash.zip'))
  expect(greys).toEqual(numbers.map((number) => near(greyOf(number))))
})

it('leaves nothing of an export that is cancelled', async () => {
  const files = await readdir(target)
  await exportWith({ 'Export type': 'All slices in this series (ZIP)', Resolution: '200% max edge' })
  await page.getByText(/^Capturing slice/).waitFor()
  await page.keyboard.press('Escape')
  await openDialogs().waitFor({ state: 'detached' })
  await eventually('an empty temporary folder', async () => (await sessionFolders()).length === 0)
  expect([await slice(), await readdir(target)]).toEqual([SHOWN, files])
})

it('saves at the second try where the first dialog has got out of sight', async () => {
  const dialogs = () => program.output().split('[dialog]').length
  const before = dialogs()
  for (const tries of [1, 2]) {
    await exportWith({})
    await eventually('the question where to save', () => dialogs() === before + tries)
    if (tries === 2) await program.answerDialog(path.join(target, 'second.png'))
    else await page.getByRole('alertdialog', { name: 'Exporting' }).getByRole('button', { name: 'Cancel' }).click()
    await openDialogs().waitFor({ state: 'detached' })
  }
  expect((await inspect(await saved('second.png'))).middle).toEqual(near(greyOf(SHOWN)))
})

it('goes on where Enter is pressed twice, and no longer asks where to save once it is cancelled', async () => {
  const exporting = page.getByRole('alertdialog', { name: 'Exporting' })
  const dialogs = () => program.output().split('[dialog]').length
  const before = dialogs()
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Export', exact: true }).press('Enter')
  await eventually('the question where to save', () => dialogs() > before)
  await page.keyboard.press('Enter')
  await page.waitForTimeout(300)
  await exporting.getByRole('button', { name: 'Cancel' }).click()
  await exporting.waitFor({ state: 'detached' })
  // The first question would take this answer, if it were still open.
  await program.answerDialog(path.join(target, 'next.png'))
  await page.waitForTimeout(300)
  expect(await readdir(target)).not.toContain('next.png')
  await exportWith({})
  await saved('next.png')
})

const failsWith = async (text: string) => {
  await page.getByRole('alertdialog', { name: 'Export failed' }).getByText(text).waitFor()
  await page.getByRole('button', { name: 'OK' }).click()
  expect(await sessionFolders()).toEqual([])
}

it('tells in words why there is no file', async () => {
  await program.answerDialog(path.join(target, 'missing', 'a.png'))
  await exportWith({})
  await failsWith('The folder or its drive is no longer there.')
})

it('advises another format where the encoder gives up at its first image', async () => {
  await page.evaluate(() => {
    class BrokenEncoder extends VideoEncoder {
      readonly #fail: (error: DOMException) => void
      constructor(init: VideoEncoderInit) {
        super(init)
        this.#fail = init.error
      }
      override encode() {
        setTimeout(() => {
          if (this.state !== 'closed') this.close()
          this.#fail(new DOMException('Encoding error.', 'EncodingError'))
        })
      }
    }
    Object.assign(globalThis, { VideoEncoder: BrokenEncoder, ownEncoder: VideoEncoder })
  })
  await exportWith({ 'Export type': 'All slices in this series (video)', 'Video format': 'MP4 (H.264)' })
  await failsWith('This computer cannot create MP4 files. Save as WebM instead.')
  await page.evaluate(() => Object.assign(globalThis, { VideoEncoder: (globalThis as unknown as { ownEncoder: typeof VideoEncoder }).ownEncoder }))
})

it('packs nothing once a slice could not be written', async () => {
  // The first slice waits until something is in the way of the last one.
  const goOn = await page.evaluateHandle(() => {
    const write = vexa.writeExportFrame
    let resolve = () => {}
    const isReady = new Promise<void>((ready) => (resolve = ready))
    vexa.writeExportFrame = (frame) => {
      vexa.writeExportFrame = write
      return isReady.then(() => write(frame))
    }
    return resolve
  })
  await exportWith({ 'Export type': 'All slices in this series (ZIP)' })
  const session = await eventually('the temporary folder', async () => (await sessionFolders())[0])
  await mkdir(path.join(folder, 'temp', session, `slice_00${SLICES}.png`))
  await goOn.evaluate((resolve) => resolve())
  await failsWith('The temporary files of the export could not be written.')
})

it('leaves a damaged slice out, takes no other for it, and says so', async () => {
  await chooseSeries(page, 'Head 3 of Secret Jane')
  await program.answerDialog(path.join(target, 'part.zip'))
  await exportWith({ 'Export type': 'All slices in this series (ZIP)' })
  await page.getByText('Image 2 of this series is damaged').waitFor()
  await page.getByRole('button', { name: 'OK' }).click()
  expect(await unpack(await saved('part.zip'))).toMatchObject({ names: ['slice_0001.png'], greys: [near(240)] })
  await chooseSeries(page, 'Head 1 of Secret Jane')
})

it('saves the whole grid as it is on screen, without names, at one press', async () => {
  await page.getByRole('button', { name: 'Four-up grid' }).click()
  await eventually('four cells', async () => (await page.locator('.ov-stack-viewport canvas').count()) === 4)
  await program.answerDialog(path.join(target, 'grid.png'))
  await page.keyboard.press('Control+Shift+S')
  const { quarters, drawn } = await inspect(await saved('grid.png'))
  expect(drawn).toEqual([])
  expect(quarters).toEqual([greyOf(SHOWN), 60, 240, 128].map((wanted) => near(wanted)))
  // Whoever has scrolled another cell with the wheel would take the copy for that one.
  await page.keyboard.press('Control+Shift+C')
  await page.getByRole('alertdialog', { name: 'Image copied' }).getByText(/^05\/01\/2024 · Head 1 of Secret Jane · Slice \d+ \/ \d+$/).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Single viewport' }).click()
})

it('copies the image of the active cell without names, also from a field and from the dialog', async () => {
  const copies = async (grey: number) => {
    const copied = await nextCopy(page)
    await page.keyboard.press('Control+Shift+C')
    const picture = await copied()
    // This goes by itself soon, and Escape would close the dialog below it.
    await page.getByText('Image copied').waitFor()
    await page.keyboard.press('Escape')
    const { drawn, middle } = await inspect(picture)
    expect([drawn, middle]).toEqual([[], near(grey)])
  }
  await page.getByRole('button', { name: 'Show details panel' }).click()
  // Twice as wide, before Enter was pressed.
  const width = page.getByRole('textbox', { name: 'WW' })
  await width.fill('512')
  await copies(99)
  await width.fill('256')
  await width.press('Enter')
  await page.getByRole('button', { name: 'Hide details panel' }).click()
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  await copies(greyOf(SHOWN))
  await page.getByRole('dialog', { name: 'Export' }).waitFor()
  await page.keyboard.press('Escape')
})

it('copies an image while a series is being exported', async () => {
  await exportWith({ 'Export type': 'All slices in this series (ZIP)' })
  await page.getByText(/^Capturing slice/).waitFor()
  const copied = await nextCopy(page)
  await page.keyboard.press('Control+Shift+C')
  expect((await inspect(await copied())).drawn).toEqual([])
  await program.answerDialog(path.join(target, 'behind.zip'))
  const { greys } = await unpack(await saved('behind.zip'))
  expect(greys).toEqual(numbers.map((number) => near(greyOf(number))))
})

it('copies the slice on screen also when the next one is about to be drawn, and the next one while the first copy is still announced', async () => {
  const first = await nextCopy(page)
  await page.evaluate(async () => {
    const press = (key: string, modifiers = {}) => {
      for (const event of ['keydown', 'keyup']) document.activeElement!.dispatchEvent(new KeyboardEvent(event, { key, code: key, bubbles: true, ...modifiers }))
    }
    await new Promise(requestAnimationFrame)
    press('ArrowDown')
    // The page sets the slice in several steps. No frame can come between them.
    for (let step = 0; step < 100; step++) await Promise.resolve()
    press('C', { ctrlKey: true, shiftKey: true })
  })
  const copy = await first()
  await page.getByText('Image copied').waitFor()
  const second = await nextCopy(page)
  await page.keyboard.press('Control+Shift+C')
  expect((await inspect(copy)).middle).toEqual(near(greyOf(SHOWN)))
  expect((await inspect(await second())).middle).toEqual(near(greyOf(SHOWN + 1)))
  await page.keyboard.press('Escape')
})

it('asks before the window closes while it exports, and loses the export only if the user says so', async () => {
  page.on('dialog', () => {})
  const closing = async () => {
    await page.getByText(/^Capturing slice/).waitFor()
    await page.close({ runBeforeUnload: true })
    return page.getByRole('alertdialog', { name: 'You would lose your work' })
  }
  const choices = { 'Export type': 'All slices in this series (ZIP)', Resolution: '200% max edge' }
  await exportWith(choices)
  await (await closing()).getByRole('button', { name: 'Stay' }).click()
  await program.answerDialog(path.join(target, 'kept.zip'))
  expect((await unpack(await saved('kept.zip'))).names).toHaveLength(SLICES)
  await exportWith(choices)
  await clickLast((await closing()).getByRole('button', { name: 'Leave anyway' }))
  await program.ended()
  expect(await sessionFolders()).toEqual([])
})
