/*
 * Checks the functions that turn file names, transfer syntaxes, modalities and error texts into
 * the fixed words of the event table. A table of cases covers those that take one text, and
 * separate tests cover those that take records or errors. Inputs that look like a patient's name,
 * or like a member that every object inherits, must end as a neutral word.
 */
import { expect, it } from 'vitest'
import { classifyErrorClass, mapDecodeError, mapExportErrorCode, mapVolumeReason } from './classify-failure.ts'
import { classifyAnalyticsFileKind, classifyTransferSyntaxClass, openInstanceDiagnosticProps } from './classify-open.ts'
import { coarseAnalyticsModality, pickCoarseModality } from './modality.ts'

/**
 * `answers` maps each input to the word expected for it, so an input can stand there only once.
 */
type Case = readonly [what: string, classify: (value: string) => unknown, answers: Readonly<Record<string, unknown>>]

it.each<Case>([
  ['files by their extension', classifyAnalyticsFileKind, {
    '/a/.dcm': 'none', '/a/b.': 'none', '/a.b/c': 'none', 'C:\\x\\REPORT.PDF': 'pdf', 'x.zip ': 'zip', 'notes.txt': 'other', 'a.b.dcm': 'dcm',
  }],
  ['transfer syntaxes', classifyTransferSyntaxClass, {
    '1.2.840.10008.1.2.1\0 ': 'uncompressed', '1.2.840.10008.1.2.4.102': 'video', '1.2.840.10008.1.2.4.70': 'jpeg_lossless',
    '1.2.840.10008.1.2.4.201': 'other', '': undefined,
  }],
  ['modalities', coarseAnalyticsModality, { ' mr ': 'MR', '': 'unknown', 'DOE_JANE': 'unknown' }],
  ['refused volumes', mapVolumeReason, {
    timeout: 'other', webgl_lost: 'webgl', mr_too_few_slices: 'too_few_slices', unsupported_modality: 'not_ct', constructor: 'other',
  }],
  ['failed exports', mapExportErrorCode, {
    '': 'none', 'The viewer is not ready': 'layout_not_ready', 'Failed to capture slice 7': 'capture_slice_failed',
    'exportErrors.noSlices': 'no_slices', 'Bu bilgisayar MP4 oluşturamıyor': 'mp4_unsupported', 'disk full': 'other',
  }],
  ['images that do not load', mapDecodeError, {
    '': undefined, 'path not allowed: decode': undefined, 'Unsupported transfer': 'unsupported_syntax', 'truncated pixel data': 'corrupt',
    'DICOM_LIMIT:fileTooLarge': 'other', 'decode': 'other', 'array buffer allocation': 'out_of_memory', 'no': undefined,
  }],
])('%s', (_, classify, answers) => {
  // The actual answers get the same shape as the expected ones, so that a failure shows all wrong
  // inputs of a function together.
  expect(Object.fromEntries(Object.keys(answers).map((value) => [value, classify(value)]))).toEqual(answers)
})

it('names a source after its most frequent modality, or the first of two', () => {
  const of = (...modalities: (string | undefined)[]) => pickCoarseModality(modalities.map((modality) => ({ modality })))
  // CT and MR tie at two in the first list, so the one met first decides.
  expect([of('CT', 'MR', 'MR', 'CT', undefined), of('PR', 'CT', 'CT'), of(undefined)]).toEqual(['CT', 'CT', 'unknown'])
})

it('says nothing of what an image does not say', () => {
  // `toEqual` treats undefined properties as absent, so `{}` means that both answers are
  // undefined.
  expect(openInstanceDiagnosticProps({ numberOfFrames: 0 })).toEqual({})
  expect(openInstanceDiagnosticProps({ numberOfFrames: 101 })).toEqual({ frames_bucket: '100+' })
})

it('knows the browser’s errors by name, and no others', () => {
  // `PRIVATE_NAME` is declared below, which works because this body runs only after the whole
  // module has been evaluated.
  const named = Object.assign(new Error('x'), { name: PRIVATE_NAME })
  expect([new TypeError('x'), new DOMException('x', 'AbortError'), named, 'x'].map(classifyErrorClass)).toEqual(['TypeError', 'AbortError', 'Error', 'Error'])
})
const PRIVATE_NAME = 'DOE^JANE'
