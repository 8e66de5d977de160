import { expect, test } from 'vitest'
import { displaySeriesLabel } from './series-label.ts'

test.each([
  ['T1_MPRAGE_POST_GAD', 'T1+C'],
  ['DWI ADC', 'ADC'],
  ['FLAIR T2', 'FLAIR'],
  ['SWI + C', 'SWI'],
  ['Ax T2 FSE', 'T2'],
  ['3-plane loc', 'Localizer'],
  ['t2 tse+c', 'T2+C'],
  ['T1 PRE GAD', 'T1'],
  ['T1 NON ENHANCED', 'T1'],
  ['T1 non-contrast enhanced', 'T1'],
  ['T1 w/o Gd', 'T1'],
  ['KONTRASTSIZ T1', 'T1'],
  ['T1 pre + post Gad', 'T1+C'],
  ['T1 no FS Gad', 'T1+C'],
  ['T1W_TSE_Gd', 'T1+C'],
  ['PDW_TSE', 'PD'],
  ['sT2W_TSE', 'T2'],
  ['T2* FLASH', 'T2*'],
  ['Ax T1 FLAIR', 'T1'],
  ['t1_mprage_sag', 'T1'],
  ['SPACE sag', 'T2'],
  ['T2_C+T_spine', 'T2'],
  ['T1 C+ T spine', 'T1+C'],
  ['  ', 'Series'],
  [undefined, 'Series'],
])('%s is shown as %s', (seriesDescription, label) => {
  expect(displaySeriesLabel({ seriesDescription, modality: 'MR' }, 'Series')).toBe(label)
})

test.each([
  ['MR', ['PD T2 TSE', 'Ax FSE +C', 'AXT1 FSE', 'T1 post', 'T1 map', 'ep2d_diff_FA', 'mIP_Images(SW)', 'CE MRA', 'Knee joint space', ' eTHRIVE ']],
  ['CT', ['CT Angio Head', 'Thorax Flash', 'Disc Space L4/5', 'Bone Survey']],
  ['DX', ['Skeletal Survey', 'Knee joint space']],
])('%s descriptions that leave doubt are shown themselves', (modality, descriptions) => {
  const labels = descriptions.map((seriesDescription) => displaySeriesLabel({ seriesDescription, modality }))
  expect(labels).toEqual(descriptions.map((description) => description.trim()))
})
