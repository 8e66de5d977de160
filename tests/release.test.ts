/** A packaged release: what it sends to the analytics service, and how it is updated. Both servers run on this machine. */
import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { buffer } from 'node:stream/consumers'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ZipFile } from 'yazl'
import { makeSeries } from './dicom/make-series.ts'
import { writeDicomFiles } from './dicom/write-files.ts'
import { CERTIFICATE, startOutside, type Outside } from './loopback/outside.ts'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'

const PATIENT = { PatientName: 'Quux^Zelda', PatientID: 'ZQ-4711', StudyDescription: 'Knee of Zelda' }

let folder: string
let outside: Outside
let program: RunningProgram
let page: Page

const events = () =>
  outside.requests.flatMap(({ body }) => (JSON.parse(body) as { batch: { event: string; properties: Record<string, unknown> }[] }).batch)
const named = (name: string) => events().filter(({ event }) => event === name)

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-release-'))
  outside = await startOutside()
  const settings = path.join(folder, 'settings.json')
  await writeFile(settings, JSON.stringify({
    ANALYTICS_PROJECT_KEY: 'key-of-the-test',
    DESKTOP_ANALYTICS_RELAY: `${outside.address}/relay-desktop`,
    UPDATE_FEED_BASE_URL: `${outside.address}/updates`,
  }))
  const packaged = path.join(folder, 'program')
  const env = { ...process.env, ORVELLE_BUILD_SETTINGS: settings }
  execFileSync(process.execPath, [path.resolve(import.meta.dirname, '../scripts/package.mjs'), packaged], { env })

  const study = path.join(folder, 'Quux Zelda 1971')
  await writeDicomFiles(path.join(study, 'Zelda knee'), makeSeries({ slices: 4 }, { ...PATIENT, Modality: 'CT', SeriesNumber: 1 }))
  await writeDicomFiles(path.join(study, 'more'), makeSeries({ slices: 3 }, { ...PATIENT, Modality: 'ZELDA_QUUX', SeriesNumber: 2 }))

  program = await startProgram({ program: path.join(packaged, 'orvelle'), path: study, env: { NODE_EXTRA_CA_CERTS: CERTIFICATE } })
  page = program.page
  const session = await page.context().newCDPSession(page)
  await session.send('Security.setIgnoreCertificateErrors', { ignore: true })
}, 120_000)

afterAll(async () => {
  await program?.close()
  outside?.close()
  await rm(folder, { recursive: true, force: true })
})

function zip(files: Record<string, string>): Promise<Buffer> {
  const archive = new ZipFile()
  for (const [name, text] of Object.entries(files)) archive.addBuffer(Buffer.from(text), name, { mode: 0o100755 })
  archive.end()
  return buffer(archive.outputStream)
}

/** Random identifiers and times in the events. By chance they could contain any word for which the test searches. */
const NUMBERS_OF_EVENTS = /"\$insert_id":"[a-z\d]{1,16}"|"\$time":[\d.]+|[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}/g

/** Draws with each tool. Tools that ask for a text get the patient's name. */
async function useEachTool(cell: Locator): Promise<void> {
  const strip = page.getByRole('toolbar', { name: 'Viewport tools' })
  const { x, y, width, height } = (await cell.boundingBox())!
  let used = 0
  const drag = async (asksForWords = false) => {
    // Each drag begins at a free spot, because it would move a drawing that is there already.
    const [left, top] = [x + width * (0.28 + (used % 5) * 0.09), y + height * (0.15 + Math.floor(used / 5) * 0.11)]
    used++
    await page.mouse.move(left, top)
    await page.mouse.down()
    await page.mouse.move(left + 40, top + 20, { steps: 3 })
    await page.mouse.up()
    if (!asksForWords) return
    await page.getByRole('textbox').fill('Zelda Quux')
    await page.keyboard.press('Enter')
    await page.getByRole('textbox').waitFor({ state: 'detached' })
  }
  for (const [name, tools] of Object.entries({ Note: '[aria-label="Text label"], [aria-label^="Arrow"]', View: '', Shapes: '', Draw: '', Measure: '' })) {
    const section = strip.getByRole('button', { name, exact: true })
    if ((await section.getAttribute('aria-expanded')) === 'false') await section.click()
    for (const tool of await strip.locator(tools || 'button[aria-pressed]').all()) {
      await tool.click()
      await drag(name === 'Note')
      // An angle needs a second line.
      if (name === 'Measure') await drag()
    }
  }
  expect(used).toBeGreaterThan(10)
  // This tool stands in a menu, so its key is used.
  await page.keyboard.press('r')
  await drag()
}

test('sends nothing that names a patient, a file or a path', async () => {
  for (const layout of ['Four-up grid', 'Single viewport']) await page.getByRole('toolbar').getByRole('button', { name: layout }).click()
  await page.getByText('#2').first().click()
  const cell = page.getByRole('region', { name: 'Viewport 1' })
  await cell.getByText('Slice 1').waitFor()
  await useEachTool(cell)
  await page.evaluate((text) => void setTimeout(() => { throw new Error(text) }), 'No knee of Zelda^Quux (ZQ-4711) in more')
  const features = () => named('feature_used').map(({ properties }) => properties.feature)
  await eventually('the tools', () => ['probe', 'bidirectional', 'region_wl'].every((feature) => features().includes(feature)))
  await eventually('the error', () => named('app_error').length > 0)
  await eventually('the computer', () => named('device_capabilities').length > 0)

  const sent = outside.requests.map(({ url, body }) => url + body).join('\n').replaceAll(NUMBERS_OF_EVENTS, '')
  expect(sent).not.toMatch(/quux|zelda|4711|knee|\.dcm|localhost|index\.html|tmp|1\.2\.\d+\.\d+/i)
  expect(new Set(outside.requests.map(({ url }) => url.split('?')[0]))).toEqual(new Set(['/relay-desktop/e/']))
  expect(named('app_error')[0]!.properties).toMatchObject({ area: 'viewer', code: 'uncaught', error_message: 'No ^ (-) in' })
  expect(named('dicom_open_success')[0]!.properties).toMatchObject({ source: 'folder', launch: 'shell', displayable_files_bucket: '2-10', series_count_bucket: '2-10' })
  expect(events().map(({ event }) => event)).toEqual(expect.arrayContaining(['app_installed', 'app_started', 'window_health', 'dicom_first_image']))
})

test('updates itself, and says what keeps it from that', async () => {
  const dialog = page.getByRole('dialog')
  const archive = await zip({ orvelle: `#!/bin/sh\ntouch '${path.join(folder, 'updated')}'\n` })
  const failsWith = async (text: string) => {
    await dialog.getByText(text).waitFor()
    await dialog.getByRole('button', { name: 'Try again' }).click()
  }
  await eventually('the check after the start', () => outside.updateChecks > 0)
  outside.update = { version: '99.0.0', archive }
  await page.evaluate(() => void vexa.checkForUpdates())
  await dialog.getByText('Update available — v99.0.0').waitFor()
  const updates = path.join(program.userData, 'updates')
  await mkdir(updates, { recursive: true })
  // Everything written to /dev/full fails as if the disk were full.
  if (existsSync('/dev/full')) await symlink('/dev/full', path.join(updates, '99.0.0.zip.part'))
  outside.update = { version: '99.0.0', archive, fault: 'damaged' }
  await dialog.getByRole('button', { name: 'Download update' }).click()
  if (existsSync('/dev/full')) await failsWith('Not enough disk space')
  await dialog.getByText('damaged or incomplete').waitFor()
  outside.update = { version: '99.0.0', archive, fault: 'hangs up' }
  await failsWith('damaged or incomplete')
  await dialog.getByText('Could not reach the update server').waitFor()
  outside.update = { version: '99.0.0', archive }
  await failsWith('Could not reach the update server')
  await dialog.getByText('Update ready — v99.0.0').waitFor()
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })
})

test('sends its last word, and starts as the new version', async () => {
  page.on('dialog', () => {})
  await page.close({ runBeforeUnload: true })
  await program.ended
  expect(named('session_end')).toHaveLength(1)
  expect(named('session_end')[0]!.properties).toMatchObject({ studies_opened_bucket: '1', theme_changes_bucket: '0' })
  execFileSync(path.join(folder, 'program/orvelle'))
  expect(existsSync(path.join(folder, 'updated'))).toBe(true)
})
