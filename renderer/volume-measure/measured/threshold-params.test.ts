import { expect, test } from 'vitest'
import { stackOf } from './stack.ts'
import { finishedWizard, growthOf, thresholdParamsOf } from './threshold-params.ts'
import { newWizard, type Wizard } from '../../lesions/index.ts'

const stack = stackOf(Array.from({ length: 4 }, (_, at) => ({ filePath: `${at}`, hasPixelData: true, sopInstanceUID: `1.${at}`, rows: 9, columns: 9 })))

const DONE: Wizard = {
  ...newWizard(true), step: 4, seed: { image: '1.2', x: 3.5, y: 4.5, value: 40 }, range: { low: 20, high: 60 }, bounds: { min: -130, max: 210 },
  box: { x0: 1, y0: 2, x1: 7, y1: 8 },
}
const PARAMS = { seed: { slice0: 2, x: 3.5, y: 4.5 }, seedValue: 40, low: 20, high: 60, sliderMin: -130, sliderMax: 210, boxPx: DONE.box }

test('a saved lesion opens at the last step of the semi-automatic method', () => {
  expect(thresholdParamsOf(DONE, stack)).toEqual(PARAMS)
  const { seed, range, bounds, box } = DONE
  expect(finishedWizard(growthOf(PARAMS, stack, 3), 3, true)).toMatchObject({ step: 5, isChecked: true, showsRange: false, grownSlices: 3, brush: { brush: 'add', brushMm: 4 }, seed, range, bounds, box })
  expect(finishedWizard(undefined, 3, true)).toMatchObject({ step: 5, range: { low: 0, high: 0 }, box: null, seed: null })
})

test.each([
  ['before there is a range', { range: null }, undefined],
  ['with its ends the wrong way round', { range: { low: 60, high: 20 } }, undefined],
  ['with the seed on an image that is gone', { seed: { ...DONE.seed!, image: 'gone' } }, { ...PARAMS, seed: null }],
])('%s', (_, change, expected) => {
  expect(thresholdParamsOf({ ...DONE, ...change }, stack)).toEqual(expected)
})
