import { expect, it } from 'vitest'
import type { Presentation } from '../../imaging/index.ts'
import { runtimeOfSeries, slotRuntime, type SlotViewportRuntime } from './slot-runtime.ts'

const presentation: Presentation = { zoom: 3, centre: [10, 5], rotation: 90, mirrored: false, inverted: false, range: { lower: 0, upper: 80 } }
const image = { sliceIndex: 12, sliceTotal: 30, sliceInfo: {}, voi: { wl: 40, ww: 80 } }
const heart: SlotViewportRuntime = {
  ...image, seriesUID: 'heart:phase:1', presentation, tool: 'length', saved: { matching: [] }, rebuilt: image, planeChoice: { plane: 'coronal' },
}
const empty = slotRuntime(0).getInitialState()

it.each<[string, string | null, SlotViewportRuntime]>([
  ['zoom, window, plane and tool stay through the phases of a series', 'heart:phase:2', { ...heart, seriesUID: 'heart:phase:2', sliceIndex: 4 }],
  ['and when its phases become one series again', 'heart', { ...heart, seriesUID: 'heart', sliceIndex: 4 }],
  ['another series begins anew', 'head', { ...empty, seriesUID: 'head', sliceIndex: 4 }],
])('%s', (_, next, runtime) => {
  expect(runtimeOfSeries(heart, next, 4)).toEqual(runtime)
})
