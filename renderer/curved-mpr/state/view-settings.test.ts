import { expect, it } from 'vitest'
import { beginViewSettings, setWindowLevel, suggestWindow, viewSettings } from './view-settings.ts'

it.each([
  ['the one that the user has set', 'MR', { wl: 90, ww: 70 }, { center: 90, width: 70 }],
  ['the one that the user has set', 'CT', { wl: 300, ww: 1500 }, { center: 300, width: 1500 }],
  ['one that suits most', 'MR', { wl: 90, ww: 0 }, { center: 400, width: 1200 }],
  ['one that suits most', 'CT', undefined, { center: 40, width: 400 }],
])('begins with a window: %s for %s', (_, modality, voi, windowLevel) => {
  const seriesInstanceUID = `${modality} ${voi?.ww}`
  beginViewSettings({ kind: 'curvedMpr', seriesInstanceUID, modality, instances: [], ...(voi && { stackSnapshot: { seriesInstanceUID, sliceIndex: 1, voi } }) })
  expect(viewSettings.getState().windowLevel).toEqual(windowLevel)
})

it('takes the window that suits the volume, unless the user has set one while it was loading', () => {
  for (const [seriesInstanceUID, chosen, expected] of [['untouched', undefined, { center: 450, width: 900 }], ['touched', { center: 5, width: 6 }, { center: 5, width: 6 }]] as const) {
    beginViewSettings({ kind: 'curvedMpr', seriesInstanceUID, modality: 'MR', instances: [] })
    if (chosen) setWindowLevel(chosen)
    for (const upper of [900, 20]) suggestWindow({ lower: 0, upper })
    expect(viewSettings.getState().windowLevel).toEqual(expected)
  }
})
