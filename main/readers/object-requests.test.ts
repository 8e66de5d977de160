/*
 * Sends requests for encapsulated documents through the request layer, against real files in a
 * temporary folder, and checks the reply or its error code. The setup writes the files, opens one
 * subfolder to window 1 and registers the handlers; read then asks with that same id. The tests
 * share the folder and those registrations, so the setup has to finish first.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { makeDicom, type Attributes } from '../../tests/dicom/make-dicom.ts'
import { writeFiles } from '../../tests/dicom/write-files.ts'
import { setAllowedReadRoots } from '../access/read-allowlist.ts'
import { answerRequest } from '../core/requests.ts'
import { runInWindow } from '../core/window-scope.ts'
import { cacheFileBytes } from '../files/read-cache.ts'
import { EXTRACTORS } from './extract-object.ts'
import { registerObjectRequests } from './object-requests.ts'

const PDF = Buffer.from('%PDF-1.4')
const pdfFile = (attributes: Attributes = {}) =>
  makeDicom({
    SOPClassUID: '1.2.840.10008.5.1.4.1.1.104.1',
    PixelData: undefined,
    MIMETypeOfEncapsulatedDocument: 'application/pdf',
    EncapsulatedDocument: PDF,
    ...attributes,
  })

let folder: string
const read = (file: unknown) => answerRequest({ id: 1, send: () => {} }, 1, 'dicom:readEncapsulatedDocument', [file])

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-objects-'))
  await writeFiles(folder, {
    'open/letter': pdfFile(),
    'open/text': pdfFile({ MIMETypeOfEncapsulatedDocument: 'text/xml' }),
    'open/empty': pdfFile({ EncapsulatedDocument: new Uint8Array(0) }),
    'open/image': makeDicom(),
    'open/note': 'no DICOM',
    'closed/letter': pdfFile(),
  })
  // The file in closed is the same PDF as open/letter, so only its path can be the reason for its
  // refusal.
  runInWindow(1, () => setAllowedReadRoots([path.join(folder, 'open')]))
  // Takes the place of the default extractInThread, so the extractors run here without a worker
  // thread.
  registerObjectRequests(async (kind, bytes) => (await EXTRACTORS[kind](bytes)) as never)
})
afterAll(() => rm(folder, { recursive: true }))

test('answers the document alone, also from memory', async () => {
  const letter = path.join(folder, 'open/letter')
  expect(await read(letter)).toEqual({ ok: true, bytes: new Uint8Array(PDF) })
  // Nothing writes open/gone to disk, so an ok reply can only come from the cached bytes.
  runInWindow(1, () => cacheFileBytes(path.join(folder, 'open/gone'), pdfFile()))
  expect(await read(path.join(folder, 'open/gone'))).toMatchObject({ ok: true })
})

test('a document that was still being copied can be read later', async () => {
  const late = path.join(folder, 'open/late')
  // The first 400 bytes are refused. If they were kept and served again, the second read would
  // fail too.
  await writeFiles(folder, { 'open/late': pdfFile().subarray(0, 400) })
  expect(await read(late)).toMatchObject({ ok: false })
  await writeFiles(folder, { 'open/late': pdfFile() })
  expect(await read(late)).toMatchObject({ ok: true })
})

test.each([
  ['no path', undefined, 'pathDenied'],
  ['a file outside what is open', 'closed/letter', 'pathDenied'],
  ['a missing file', 'open/nothing', 'readFailed'],
  ['no DICOM', 'open/note', 'readFailed'],
  ['another type of document', 'open/text', 'notPdf'],
  ['no document', 'open/empty', 'notPdf'],
  ['an image', 'open/image', 'notPdf'],
])('refuses %s', async (_, file, error) => {
  // An undefined file is passed on as it is, because path.join would throw before the handler's
  // own type check could answer.
  expect(await read(file && path.join(folder, file))).toEqual({ ok: false, error })
})
