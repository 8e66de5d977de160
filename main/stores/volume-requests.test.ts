import { createHash } from 'node:crypto'
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { VolumeMeasurementsLoad, VolumeResultRecord, VolumeStoreReply } from '#shared/lesions/volume-records.ts'
import { studyKeyOf } from '#shared/studies/study-key.ts'
import { lesion } from '../../tests/stores/make-lesion.ts'
import { whileClearingLocalData } from '../core/local-data-guard.ts'
import { answerRequest } from '../core/requests.ts'
import { setUserDataFolder } from '../core/user-data-folder.ts'
import { registerUnsavedRequests } from './unsaved-store.ts'
import { registerVolumeMeasureRequests } from './volume-requests.ts'
import { clearVolumeMeasurementsStore } from './volume-store.ts'

const STUDY = '1.2.3'
const page = { id: 1, send: () => {} }

let folder: string
let studyFile: string

const load = () => answerRequest(page, 1, 'volumeMeasure:load', [STUDY]) as Promise<VolumeMeasurementsLoad>
const apply = (op: unknown, study = STUDY) => answerRequest(page, 1, 'volumeMeasure:apply', [study, op]) as Promise<VolumeStoreReply>
const upsert = (...records: unknown[]) => apply({ type: 'upsertMany', records })
const storedIds = async () => (await load()).results.map(({ id }) => id)

beforeAll(() => {
  registerVolumeMeasureRequests()
  registerUnsavedRequests()
})

beforeEach(async () => {
  const userData = await mkdtemp(path.join(tmpdir(), 'orvelle-volume-'))
  setUserDataFolder(userData)
  folder = path.join(userData, 'volume-measurements')
  studyFile = path.join(folder, `${createHash('sha256').update(STUDY).digest('hex')}.json`)
})

afterEach(() => rm(path.dirname(folder), { recursive: true, force: true }))

test('results are saved, replaced, renamed, removed and forgotten', async () => {
  expect(await load()).toEqual({ remember: true, results: [], notice: 'missing' })
  await upsert(lesion('a'), lesion('b'))
  await upsert(lesion('a', 'changed'))
  await apply({ type: 'rename', id: 'b', name: ' new name ' })
  await apply({ type: 'setRemember', remember: false })
  expect(await load()).toEqual({ remember: false, results: [lesion('b', 'new name'), lesion('a', 'changed')], notice: null })
  await apply({ type: 'remove', id: 'b' })
  expect(await storedIds()).toEqual(['a'])
  expect(await apply({ type: 'forgetAll' })).toEqual({ ok: true, remember: false, results: [] })
})

test('of windows that save the same version of a lesion at once, one succeeds and the others are told', async () => {
  await upsert(lesion('a'), lesion('b'))
  const known = { remember: true, versions: [lesion('a')] }
  const records = Array.from({ length: 8 }, (_, window) => ({ ...lesion('a'), createdAt: `later ${window}`, voxelCount: window }))
  const replies = await Promise.all(records.map((record) => apply({ type: 'upsertMany', records: [record], known })))
  expect(replies.map((reply) => reply.ok || reply.code)).toEqual([true, ...Array.from({ length: 7 }, () => 'changed')])
  expect((await load()).results).toEqual([lesion('b'), records[0]])

  // Nor may a window write what the user has just told another one not to store, or take back the name given there.
  await apply({ type: 'rename', id: 'b', name: 'Cyst' })
  expect(await apply({ type: 'upsertMany', records: [lesion('b')], known: { remember: true, versions: [lesion('b')] } })).toEqual({ ok: false, code: 'changed' })
  await apply({ type: 'setRemember', remember: false })
  expect(await apply({ type: 'upsertMany', records: [lesion('c')], known: { remember: true, versions: [] } })).toEqual({ ok: false, code: 'changed' })
  await apply({ type: 'forgetAll' })
  expect(await apply({ type: 'upsertMany', records: [lesion('a')], known: { ...known, remember: false } })).toMatchObject({ ok: true })
})

test('of patients whose studies were given one UID, each sees and deletes lesions of his own alone', async () => {
  const [jane, john, later] = [{ patientName: 'Doe^Jane' }, { patientName: 'Roe^John' }, { patientName: 'DOE^JANE^^', patientId: 'P1' }].map((patient) => studyKeyOf(STUDY, patient))
  const idsOf = async (study = STUDY) => ((await answerRequest(page, 1, 'volumeMeasure:load', [study])) as VolumeMeasurementsLoad).results.map(({ id }) => id)
  const copiesOf = async (study = STUDY) => ((await answerRequest(page, 1, 'volumeMeasure:loadUnsaved', [study])) as VolumeResultRecord[]).map(({ id }) => id)
  await upsert(lesion('old'))
  for (const [id, study] of [['hers', jane], ['his', john]] as const) {
    await apply({ type: 'upsertMany', records: [lesion(id)] }, study)
    await answerRequest(page, 1, 'volumeMeasure:keepUnsaved', [study, { kept: [lesion(id)], ended: [] }])
  }
  expect(await Promise.all([jane, later, john].map(idsOf))).toEqual([['old', 'hers'], ['old', 'hers'], ['old', 'his']])
  expect(await Promise.all([jane, later, john].map(copiesOf))).toEqual([['hers'], ['hers'], ['his']])
  await answerRequest(page, 1, 'volumeMeasure:keepUnsaved', [jane, { kept: [lesion('another of hers')], ended: [] }])
  expect(await copiesOf(jane)).toEqual(['hers', 'another of hers'])

  // Whoever saves a lesion of an earlier version again has its images before him.
  await apply({ type: 'upsertMany', records: [lesion('old', 'new name')] }, jane)
  expect(await apply({ type: 'forgetAll' }, john)).toMatchObject({ ok: true, results: [] })
  expect(await Promise.all([jane, john].map(idsOf))).toEqual([['hers', 'old'], []])
  expect(await readFile(studyFile, 'utf8')).not.toMatch(/doe/i)
})

test.each([
  ['spelled otherwise', { patientName: 'ALİ VELİ' }, true],
  ['spelled otherwise, of whom no more is known', { patientName: 'ALİ VELİ', patientBirthDate: undefined }, false],
  ['of another birth date', { patientBirthDate: '19881201' }, false],
])('a patient %s', async (_, change, isFound) => {
  const patient = { patientId: '4711', patientName: 'Ali^Veli', patientBirthDate: '19670402' }
  await apply({ type: 'upsertMany', records: [lesion('saved')] }, studyKeyOf(STUDY, patient))
  const load = answerRequest(page, 1, 'volumeMeasure:load', [studyKeyOf(STUDY, { ...patient, ...change })])
  expect(((await load) as VolumeMeasurementsLoad).results).toHaveLength(isFound ? 1 : 0)
})

test('says so when a result could not be written, and keeps those before it', async () => {
  await upsert(lesion('a'))
  // Stands where the new file would be written before it takes the place of the old one.
  const uuid = crypto.randomUUID()
  vi.spyOn(crypto, 'randomUUID').mockReturnValueOnce(uuid)
  await mkdir(`${studyFile}.tmp-${process.pid}-${uuid}`)
  expect(await upsert(lesion('b'))).toMatchObject({ ok: false, code: 'write_failed' })
  expect(await storedIds()).toEqual(['a'])
})

const mask = { x: 0, y: 0, width: 4, height: 2, runs: [3, 5] }
const withMask = (brushMaskRle: unknown) => ({ ...lesion('new'), outlines: [{ ...lesion('new').outlines[0], brushMaskRle }] })
const many = (count: number) => Array.from({ length: count }, (_, index) => ({ ...lesion(`many ${index}`), outlines: [] }))

test.each<[string, unknown]>([
  ['an unknown operation', { type: 'drop' }],
  ['a name that is too long', { type: 'rename', id: 'kept', name: 'x'.repeat(121) }],
  ['a name for nothing', { type: 'rename', id: 'gone', name: 'x' }],
  ['one bad record among good ones', { type: 'upsertMany', records: [lesion('new'), { ...lesion('bad'), volumeCm3: null }] }],
  ['more results than a study may have', { type: 'upsertMany', records: many(64) }],
  ['a mask with a run too short', { type: 'upsertMany', records: [withMask({ ...mask, runs: [3, 4] })] }],
  ['a mask that is too wide', { type: 'upsertMany', records: [withMask({ ...mask, width: 8193, height: 1, runs: [8193] })] }],
  ['a version without a date', { type: 'upsertMany', records: [lesion('new')], known: { remember: true, versions: [{ id: 'kept', name: 'kept' }] } }],
  ['a mask that is null', { type: 'upsertMany', records: [withMask(null)] }],
])('refuses %s and changes nothing', async (_what, op) => {
  await upsert(lesion('kept'))
  expect(await apply(op)).toEqual({ ok: false, code: 'invalid' })
  expect(await storedIds()).toEqual(['kept'])
})

test('a record is stored with what belongs to it alone', async () => {
  const threshold = { low: 1, high: 2, sliderMin: 0, sliderMax: 3, seed: { slice0: 2.9, x: 1, y: 1 }, seedValue: 'x', boxPx: {} }
  const record = {
    ...withMask({ ...mask, startsWithOne: 'yes', more: 1 }), name: 'x'.repeat(200), voxelCount: -3.7, threshold, more: 1,
    signal: { mean: 1, min: 0, max: 2, unit: 'kg' },
  }
  await upsert(record, { ...record, id: 'auto', method: 'auto', voxelCount: 12.9 })
  const [slice, auto] = (await load()).results
  expect(slice).toEqual({ ...withMask(mask), name: 'x'.repeat(120), voxelCount: 0 })
  expect(auto).toMatchObject({ voxelCount: 12, threshold: { ...threshold, seed: { slice0: 2, x: 1, y: 1 }, seedValue: null, boxPx: null } })
})

test.each<[string, string, VolumeMeasurementsLoad['notice'], number]>([
  ['damaged', '{"schemaVersion":1,"results":[', 'corrupt', 0],
  ['of another study', JSON.stringify({ schemaVersion: 1, studyInstanceUID: '9', results: [lesion('a')] }), 'corrupt', 0],
  ['without a format', JSON.stringify({ results: [lesion('a')] }), 'old_schema', 0],
  ['legible in part', JSON.stringify({ schemaVersion: 1, results: [lesion('a'), { id: 'b' }] }), null, 1],
  ['too large', ' '.repeat(5 * 1024 * 1024 + 1), 'corrupt', 0],
])('a file that is %s is kept beside the one that replaces it', async (_what, text, notice, legible) => {
  await mkdir(folder)
  await writeFile(studyFile, text)
  expect(await load()).toMatchObject({ notice, results: { length: legible } })
  expect(await upsert(lesion('new'))).toMatchObject({ ok: true })
  expect((await storedIds()).length).toBe(legible + 1)
  const copy = (await readdir(folder)).find((name) => name.includes('.json.corrupt-'))
  expect(await readFile(path.join(folder, copy ?? ''), 'utf8')).toBe(text)
})

test('a file of a newer version, or one that cannot be read, is never written over', async () => {
  await mkdir(folder)
  const newer = JSON.stringify({ schemaVersion: 2, results: [lesion('a')] })
  await writeFile(studyFile, newer)
  expect(await load()).toMatchObject({ notice: 'newer', results: [] })
  expect(await upsert(lesion('new'))).toEqual({ ok: false, code: 'newer' })
  expect(await readFile(studyFile, 'utf8')).toBe(newer)

  await rm(studyFile)
  await mkdir(studyFile)
  expect(await load()).toMatchObject({ notice: 'corrupt', results: [] })
  expect(await upsert(lesion('new'))).toMatchObject({ ok: false, code: 'write_failed' })
})

test('too much for one file, no study, and a clearing meanwhile are answered, not thrown', async () => {
  const outlines = Array.from({ length: 200 }, () => lesion('large').outlines[0])
  expect(await upsert({ ...lesion('large'), outlines })).toMatchObject({ ok: false, code: 'too_large' })
  expect(await apply({ type: 'forgetAll' }, ' ')).toEqual({ ok: false, code: 'invalid' })
  const [reply] = await whileClearingLocalData(() => Promise.all([upsert(lesion('a')), clearVolumeMeasurementsStore()]))
  expect(reply).toEqual({ ok: false, code: 'write_failed' })
  expect(await load()).toMatchObject({ notice: 'missing' })
})
