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
  [' t1w se ', 't1w se'],
  ['  ', 'Series'],
  [undefined, 'Series'],
])('%s is shown as %s', (description, label) => {
  expect(displaySeriesLabel(description, 'Series')).toBe(label)
})
