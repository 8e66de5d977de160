import { expect, test } from 'vitest'
import { baseName, sliceNumber } from './file-names.ts'

test.each([
  [{ modality: 'CT', seriesDescription: 'Thorax 1.0 B30f' }, 'CT_Thorax_1.0_B30f'],
  [{ modality: 'MR', seriesDescription: 'T2 AX/FLAIR (3mm)' }, 'MR_T2_AX_FLAIR_3mm_'],
  [{ modality: 'MR', seriesDescription: `${'ış'.repeat(9)}x${'y'.repeat(40)}` }, `MR__x${'y'.repeat(30)}`],
  [{ modality: '', seriesDescription: '' }, '_'],
  [{}, 'DICOM_series'],
])('the files of %j are called %s', (series, name) => {
  expect(baseName(series, false)).toBe(name)
})

test('anonymous files say nothing that somebody has typed', () => {
  expect(baseName({ modality: 'CT', seriesDescription: 'Jane Doe' }, true)).toBe('CT')
  expect(baseName({ modality: 'CT', seriesDescription: 'Jane Doe' }, true, 'Coronal')).toBe('CT_Coronal')
})

test('the files of a very long series stand in order', () => {
  const names = [9, 1000, 1001, 10_000].map((slice) => sliceNumber(slice, 10_000))
  expect(names).toEqual(['00009', '01000', '01001', '10000'])
})
