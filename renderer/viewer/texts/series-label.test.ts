import { expect, test } from 'vitest'
import { displaySeriesLabel } from './series-label.ts'

test.each([
  ['T1_MPRAGE_POST_GAD', 'T1+C'],
  ['T1 +C', 'T1+C'],
  ['t2 tse+c', 'T2+C'],
  ['T1 Post-Contrast', 'T1+C'],
  ['T1 Kontrastlı', 'T1+C'],
  ['T1 POSTKONTRAST', 'T1+C'],
  ['DWI ADC', 'ADC'],
  ['FLAIR T2', 'FLAIR'],
  ['t2_tirm_tra_dark-fluid_FLAIR', 'FLAIR'],
  ['t2_swi3d_tra_p2', 'SWI'],
  ['SWI + C', 'SWI'],
  ['Ax T2 FSE', 'T2'],
  ['T2 3 mm tra', 'T2'],
  ['3-plane loc', 'Localizer'],
  ['TOF MRA', 'TOF'],
  ['  ', 'Series'],
  [undefined, 'Series'],
])('%s is shown as %s', (seriesDescription, label) => {
  expect(displaySeriesLabel({ seriesDescription, modality: 'MR' }, 'Series')).toBe(label)
})

test.each([
  ['MR', ['t1w se', 'MRA neck', 'Knee joint space', 'Ax FSE', 'T2* GRE', 'mIP_Images(SW)', 'Ax T1 FLAIR', 'T1W_FLAIR', ' eTHRIVE ']],
  ['MR', ['T1 post', 'T1 with contrast', 'T1 PRE GAD', 'T1 NON ENHANCED', 'T1 w/o Gd', 'T1 ohne Gd', 'T1 vor Kontrastmittel', 'KONTRASTSIZ T1', 'T1 KONTRAST ÖNCESİ']],
  ['MR', ['T2_C+T_spine', 'SAG T2 C+D', 'SAG T2 C+DORSAL', 'T2 + C SPINE', 'STIR C7-T1', 'T2 SAG T1-L5']],
  ['MR', ['t2_tirm_tra_dark-fluid', 't2_spc_da-fl_sag', 'T2 STIR', 't2_fl2d_tra_hemo', 'Ax T2 GRE', 't1_mprage_sag_KM', 'Exponential Apparent Diffusion Coefficient', 'exp ADC', 'ADC map eADC']],
  ['CT', ['CT Angio Head', 'Thorax Flash', 'Spine T1', 'Bone Survey']],
])('%s descriptions without a short name, or that leave doubt, are shown themselves', (modality, descriptions) => {
  const labels = descriptions.map((seriesDescription) => displaySeriesLabel({ seriesDescription, modality }))
  expect(labels).toEqual(descriptions.map((description) => description.trim()))
})
