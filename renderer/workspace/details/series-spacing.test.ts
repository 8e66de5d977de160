import { expect, it } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { NO_IMAGE } from '../../viewer/index.ts'
import { isSpacingOpen } from './series-spacing.ts'

const image: InstanceRecord = { filePath: '', hasPixelData: true }
const sized: InstanceRecord = { ...image, pixelSpacing: [0.5, 0.5] }
const awaited = NO_IMAGE.getState()
const shown = (pixelSpacing?: [number, number]) => ({ ...awaited, sliceInfo: { rows: 64, pixelSpacing } })

it.each([
  ['a radiograph that states the pixels of its detector', 'DX', [image], shown([0.1, 0.1]), true],
  ['a series in which another image states them', 'OT', [image, sized], shown(), false],
  ['frames that state them', 'MR', [{ ...image, frames: [{ frame: 0, pixelSpacing: [1, 1] }] }], shown([1, 1]), false],
  ['a size of nothing', 'CR', [{ ...image, pixelSpacing: [0, 0] }], shown(), true],
  ['an ultrasound image whose regions state them', 'US', [image], shown([0.1, 0.1]), false],
  ['an ultrasound image that states none', 'US', [image], shown(), true],
  ['an ultrasound image that is still awaited', 'US', [image], awaited, false],
  ['a slice of which only a DICOMDIR has told', 'CT', [{ ...image, isUnread: true }], shown([1, 1]), false],
] as const)('the size of the pixels may be left to the user: %s', (_, modality, instances, onScreen, isOpen) => {
  expect(isSpacingOpen({ modality, instances }, onScreen)).toBe(isOpen)
})
