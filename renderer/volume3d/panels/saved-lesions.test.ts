/*
 * Checks which records `readSeriesLesions` keeps and how it reports a failure, with a stubbed
 * host. Both reads share the one store, so the second starts from the result of the first.
 */
import { image, installHost } from '../../../tests/host-stub.ts'
import { expect, it, vi } from 'vitest'
import { lesion } from '../../../tests/stores/make-lesion.ts'
import { readSeriesLesions, savedLesions } from './saved-lesions.ts'

const session = { seriesInstanceUID: 'shown', instances: [image('shown')] }
const saved = (id: string, seriesInstanceUID: string) => ({ ...lesion(id), seriesInstanceUID })

it('lists the lesions of the series that is shown, and tells a list that cannot be read from an empty one', async () => {
  // Of the three, 'b' drops out for its series and 'c' for its empty outlines, which leaves 'a'.
  const load = vi.fn(async () => ({ remember: true, results: [saved('a', 'shown'), saved('b', 'other'), { ...saved('c', 'shown'), outlines: [] }], notice: null }))
  installHost({ volumeMeasure: { load, apply: async () => ({ ok: false, code: 'invalid' }) } })
  await readSeriesLesions(session)
  expect(savedLesions.getState()).toMatchObject({ lesions: [{ id: 'a' }], isLoading: false, hasFailed: false })
  // The rejected read is logged, which would clutter the test output.
  vi.spyOn(console, 'error').mockReturnValue()
  load.mockRejectedValue(new Error('no answer'))
  await readSeriesLesions(session)
  expect(savedLesions.getState()).toMatchObject({ lesions: [], hasFailed: true })
})
