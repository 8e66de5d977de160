/** A packaged release: what it sends to the analytics service, and how it is updated. Both servers run on this machine. */
import { execFileSync } from 'node:child_process'
import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { existsSync } from 'node:fs'
import { cp, mkdir, mkdtemp, readdir, readFile, rename, rm, symlink, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { version } from '../package.json'
import { makeSeries } from './dicom/make-series.ts'
import { writeDicomFiles } from './dicom/write-files.ts'
import { CERTIFICATE, startOutside, type Outside } from './loopback/outside.ts'
import { clickLast, connectTo, eventually, LARGER_SCREEN, startProgram, type RunningProgram } from './start-program.ts'

const PATIENT = { PatientName: 'Quux^Zelda', PatientID: 'ZQ-4711', StudyDescription: 'Knee of Zelda' }

/** The program that runs says that it is this version, so that the one just packaged is an update for it. */
const OLDER = `0${version.slice(1)}`

let folder: string
let packaged: string
/** A copy of the program that no test updates. */
let untouched: string
let outside: Outside
/** What the packaging has made for the update server. */
let published: { feed: string; archive: Buffer }
let program: RunningProgram
let page: Page

const events = () =>
  outside.requests.flatMap(({ body }) => (JSON.parse(body) as { batch: { event: string; properties: Record<string, unknown> }[] }).batch)
const named = (name: string) => events().filter(({ event }) => event === name)

/** The texts are equally long, so that they can be exchanged in the executable too. */
async function makeOlder(): Promise<void> {
  const host = path.join(packaged, 'versions', OLDER, 'host')
  await rename(path.join(packaged, 'versions', version), path.dirname(host))
  for (const file of [path.join(packaged, 'orvelle'), ...(await readdir(host)).map((name) => path.join(host, name))]) {
    const text = await readFile(file, 'latin1')
    await writeFile(file, text.replaceAll(`version = "${version}"`, `version = "${OLDER}"`), 'latin1')
  }
}

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-release-'))
  outside = await startOutside()
  const { publicKey, privateKey } = generateKeyPairSync('ed25519')
  const keyFile = path.join(folder, 'key.pem')
  await writeFile(keyFile, privateKey.export({ format: 'pem', type: 'pkcs8' }))
  const settings = path.join(folder, 'settings.json')
  await writeFile(settings, JSON.stringify({
    ANALYTICS_PROJECT_KEY: 'key-of-the-test',
    DESKTOP_ANALYTICS_RELAY: `${outside.address}/relay-desktop`,
    UPDATE_FEED_BASE_URL: `${outside.address}/updates`,
    UPDATE_PUBLIC_KEY: publicKey.export({ format: 'der', type: 'spki' }).toString('base64'),
  }))
  packaged = path.join(folder, 'program')
  untouched = path.join(folder, 'untouched')
  const env = { ...process.env, ORVELLE_BUILD_SETTINGS: settings, ORVELLE_SIGNING_KEY: keyFile }
  execFileSync(process.execPath, [path.resolve(import.meta.dirname, '../scripts/package.mjs'), packaged], { env })
  const made = await readdir(`${packaged}-update`)
  const [feed, archive] = ['.yml', '.zip'].map((ending) => path.join(`${packaged}-update`, made.find((name) => name.endsWith(ending))!))
  published = { feed: await readFile(feed!, 'utf8'), archive: await readFile(archive!) }
  await makeOlder()
  await cp(packaged, untouched, { recursive: true })

  const study = path.join(folder, 'Quux Zelda 1971')
  await writeDicomFiles(path.join(study, 'Zelda knee'), makeSeries({ slices: 4 }, { ...PATIENT, Modality: 'CT', SeriesNumber: 1 }))
  await writeDicomFiles(path.join(study, 'more'), makeSeries({ slices: 3 }, { ...PATIENT, Modality: 'ZELDA_QUUX', SeriesNumber: 2 }))

  program = await startProgram({ program: path.join(packaged, 'orvelle'), path: study, env: { ...LARGER_SCREEN, NODE_EXTRA_CA_CERTS: CERTIFICATE } })
  page = program.page
  const session = await page.context().newCDPSession(page)
  await session.send('Security.setIgnoreCertificateErrors', { ignore: true })
})

afterAll(async () => {
  await program?.close()
  outside?.close()
  // The browser of a program that a test has not started itself may still write its last files.
  await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
})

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

type Feed = { version: string; files: { sha512: string; signature?: string }[] }

/** What a server can offer that has not got the publisher's key. */
const FORGERIES: Record<string, (feed: Feed) => void> = {
  'no signature': ({ files }) => delete files[0]!.signature,
  'the signature of somebody else': ({ version: offered, files: [file] }) => {
    const text = JSON.stringify(['orvelle-release', offered, process.platform, process.arch, file!.sha512])
    file!.signature = sign(null, Buffer.from(text), generateKeyPairSync('ed25519').privateKey).toString('base64')
  },
  'an altered signature': ({ files: [file] }) => (file!.signature = file!.signature!.replace(/^./, (first) => (first === 'A' ? 'B' : 'A'))),
  'an older release under a new number': (feed) => (feed.version = '99.0.0'),
  'another archive': ({ files }) => (files[0]!.sha512 = createHash('sha512').update('other').digest('base64')),
}

test('refuses every update that its publisher has not signed', async () => {
  const dialog = page.getByRole('dialog')
  await eventually('the check after the start', () => outside.updateChecks > 0)
  for (const [what, forge] of Object.entries(FORGERIES)) {
    const feed = JSON.parse(published.feed) as Feed
    forge(feed)
    outside.update = { ...published, feed: JSON.stringify(feed) }
    await page.evaluate(() => void vexa.checkForUpdates())
    await dialog.getByText(`Update available — v${feed.version}`).waitFor()
    await dialog.getByRole('button', { name: 'Download update' }).click()
    await dialog.getByText('The update is not signed by Orvelle').waitFor()
    expect(await readdir(path.join(packaged, 'versions')), what).toEqual([OLDER])
  }
})

test('updates itself, and says what keeps it from that', async () => {
  const dialog = page.getByRole('dialog')
  const failsWith = async (text: string) => {
    await dialog.getByText(text).waitFor()
    await dialog.getByRole('button', { name: 'Try again' }).click()
  }
  outside.update = published
  await page.evaluate(() => void vexa.checkForUpdates())
  await dialog.getByText(`Update available — v${version}`).waitFor()
  const updates = path.join(program.userData, 'updates')
  await mkdir(updates, { recursive: true })
  // Everything written to /dev/full fails as if the disk were full.
  if (existsSync('/dev/full')) await symlink('/dev/full', path.join(updates, `${version}.zip.part`))
  outside.update = { ...published, fault: 'damaged' }
  await dialog.getByRole('button', { name: 'Download update' }).click()
  if (existsSync('/dev/full')) await failsWith('Not enough disk space')
  await dialog.getByText('damaged or incomplete').waitFor()
  outside.update = { ...published, fault: 'hangs up' }
  await failsWith('damaged or incomplete')
  await dialog.getByText('Could not reach the update server').waitFor()
  outside.update = published
  await failsWith('Could not reach the update server')
  await dialog.getByText(`Update ready — v${version}`).waitFor()
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })
})

const versionIn = (window: Page) => window.evaluate(() => vexa.getAppVersion())

test('sends its last word, and starts as the new version', async () => {
  expect(await versionIn(page)).toBe(OLDER)
  page.on('dialog', () => {})
  await page.close({ runBeforeUnload: true })
  await program.ended()
  expect(named('session_end')).toHaveLength(1)
  expect(named('session_end')[0]!.properties).toMatchObject({ studies_opened_bucket: '1', theme_changes_bucket: '0' })
  const updated = await startProgram({ program: path.join(packaged, 'orvelle') })
  expect(await versionIn(updated.page)).toBe(version)
  await updated.close()
})

/** Starts a copy of the older program, which may have faults, and asks it for the update. */
async function startUpdating(name: string, faults: Record<string, string> = {}) {
  outside.update = published
  const copy = path.join(folder, name)
  await cp(untouched, copy, { recursive: true })
  const userData = path.join(folder, `${name}-data`)
  const env = {
    NODE_EXTRA_CA_CERTS: CERTIFICATE,
    NODE_OPTIONS: `--require ${path.resolve(import.meta.dirname, 'faulty-renames.cjs')}`,
    TEST_PROGRAM_FOLDER: copy,
    ...faults,
  }
  await mkdir(userData)
  const started = await startProgram({ program: path.join(copy, 'orvelle'), userData, env })
  // Before its controls are there, the page hears of no update.
  await started.page.getByRole('button', { name: 'About' }).waitFor()
  await started.page.evaluate(() => void vexa.checkForUpdates())
  await started.page.getByRole('button', { name: 'Download update' }).click()
  return { copy, userData, started }
}

test('starts again wherever an update is cut short', async () => {
  // The last rename is the one that puts the new version in place, when the program ends.
  for (const killedAt of [1, 2, 3]) {
    const { copy, userData, started } = await startUpdating(`killed-${killedAt}`, { TEST_KILLED_AT_RENAME: String(killedAt) })
    if (killedAt === 3) {
      await started.page.getByText(`Update ready — v${version}`).waitFor()
      await started.page.close({ runBeforeUnload: true })
    }
    expect(await started.ended(), 'the exit code of a killed program').toBeNull()
    const next = await startProgram({ program: path.join(copy, 'orvelle'), userData })
    expect(await versionIn(next.page)).toBe(OLDER)
    await next.close()
    if (killedAt < 3) continue
    // What had been fetched as a whole is neither lost nor fetched again: the end of that run has put it in place.
    const updated = await startProgram({ program: path.join(copy, 'orvelle'), userData })
    expect(await versionIn(updated.page)).toBe(version)
    await updated.close()
  }
})

test('leaves a copy that has been running for days all that it needs when another copy updates the program', async () => {
  const { copy, userData, started: updating } = await startUpdating('shared')
  const long = await startProgram({ program: path.join(copy, 'orvelle') })
  await updating.page.getByText(`Update ready — v${version}`).waitFor()
  await updating.page.close({ runBeforeUnload: true })
  await updating.ended()
  const versions = () => readdir(path.join(copy, 'versions'))
  /** Starts the new version two days later. */
  const startLater = async () => {
    const past = new Date(Date.now() - 2 * 24 * 60 * 60 * 1000)
    await utimes(path.join(copy, 'versions', OLDER), past, past)
    const later = await startProgram({ program: path.join(copy, 'orvelle'), userData })
    expect(await versionIn(later.page)).toBe(version)
    return later
  }

  const next = await startLater()
  await next.page.getByRole('button', { name: 'About' }).waitFor()
  await next.close()
  await Promise.all([long.page.waitForEvent('load'), long.page.evaluate(() => location.reload())])
  await long.page.getByRole('button', { name: 'About' }).waitFor()
  expect([await versionIn(long.page), await versions()]).toEqual([OLDER, [OLDER, version]])
  await long.close()
  const last = await startLater()
  await eventually('the removal of the old version', async () => (await versions()).length === 1)
  await last.close()
})

test('restarts as the new version where a running program cannot be replaced', async () => {
  const { copy, userData, started } = await startUpdating('kept', { TEST_KEEPS_RUNNING_PROGRAMS: '1' })
  await clickLast(started.page.getByRole('button', { name: 'Restart and update' }))
  await started.ended()
  const restarted = await eventually('the new version', async () => {
    const browser = await connectTo(userData).catch(() => undefined)
    return browser?.contexts()[0]?.pages()[0]
  })
  await restarted.waitForFunction(() => 'vexa' in globalThis)
  expect(await versionIn(restarted)).toBe(version)
  expect(existsSync(path.join(copy, 'versions', version, 'orvelle'))).toBe(false)
  await restarted.close({ runBeforeUnload: true })
  await eventually('its end', () => !restarted.context().browser()!.isConnected())
})

test('sends nothing before the user has accepted the notice that tells of it', async () => {
  // The program of the tests above sends to the same server.
  await program.close()
  const fresh = await startProgram({ program: path.join(untouched, 'orvelle'), isFirstStart: true, env: { NODE_EXTRA_CA_CERTS: CERTIFICATE } })
  const session = await fresh.page.context().newCDPSession(fresh.page)
  await session.send('Security.setIgnoreCertificateErrors', { ignore: true })
  const accept = fresh.page.getByRole('button', { name: 'I understand, continue' })
  await accept.waitFor()
  const starts = () => named('app_started').length
  const before = starts()
  // The first events of a page are sent after five seconds, or a little later if it is busy.
  await fresh.page.waitForTimeout(12_000)
  const installation = () => fresh.page.evaluate(() => localStorage.getItem('orvelle.analyticsInstallId'))
  expect([starts(), await installation()]).toEqual([before, null])
  await accept.click()
  await eventually('the first event', () => starts() > before)
  expect(await installation()).not.toBeNull()
  await fresh.close()
})
