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
  ['T1 Kontrastlı', 'T1+C'],
  ['T1 KONTRAST ÖNCESİ', 'T1'],
  ['İLAÇSIZ T1', 'T1'],
  ['T1 W/ CONTRAST', 'T1+C'],
  ['T1 Gd-', 'T1'],
  ['T1 PRE +C', 'T1'],
  ['T1 +CM', 'T1+C'],
  ['Ax T1 FLAIR', 'T1'],
  ['t1_mprage_sag', 'T1'],
  ['SPACE sag', 'T2'],
  ['T2_C+T_spine', 'T2'],
  ['T1 C+ T spine', 'T1+C'],
  ['T2 SAG T1-L2', 'T2'],
  ['ADC map', 'ADC'],
  ['T1 in-phase', 'T1'],
  ['  ', 'Series'],
  [undefined, 'Series'],
])('%s is shown as %s', (seriesDescription, label) => {
  expect(displaySeriesLabel({ seriesDescription, modality: 'MR' }, 'Series')).toBe(label)
})

test.each([
  ['MR', ['PD T2 TSE', 'Ax FSE +C', 'AXT1 FSE', 'Knee joint space', 'STIR C7-T1', 'MRA TWIST', 'CE MRA', ' eTHRIVE ']],
  ['MR', ['T1 map', 'ep2d_diff_ColFA', 'mIP_Images(SW)', 'Exponential ADC', 'Subtraction T1', 'T1 ÇIKARMA', 'T1 haritası', 'SWI Phase', 'TI scout', 'LGE FLASH']],
  // Nobody knows all languages, and contrast medium that was not given must not be claimed.
  ['MR', ['T1 post', 'T1 Kontrast', 'T1 dinamik', 'T1 bez Gd', 'T1 Gd refused', 'T1 w/wo contrast', 'T1 с контрастом']],
  ['CT', ['CT Angio Head', 'mIP Lung', 'Thorax Flash', 'Disc Space L4/5', 'Bone Survey']],
  ['DX', ['Skeletal Survey', 'Knee joint space']],
])('%s descriptions that leave doubt are shown themselves', (modality, descriptions) => {
  const labels = descriptions.map((seriesDescription) => displaySeriesLabel({ seriesDescription, modality }))
  expect(labels).toEqual(descriptions.map((description) => description.trim()))
})
