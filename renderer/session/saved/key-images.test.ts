import { image, settle } from '../../../tests/host-stub.ts'
import { expect, it, vi } from 'vitest'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { changeSlotSeries } from '../cells/change-series.ts'
import { noteMove } from '../linked/follow-linked-views.ts'
import { jumpToKeyImage, resolveKeyImages } from './key-images.ts'

vi.mock('../cells/change-series.ts', () => ({ changeSlotSeries: vi.fn() }))
vi.mock('../linked/follow-linked-views.ts', () => ({ noteMove: vi.fn() }))

const [study] = buildDicomIndex([
  image('1', 1, { instanceNumber: 1 }),
  image('1', 2, { instanceNumber: 2, numberOfFrames: 5 }),
  image('1', 3, { instanceNumber: 3 }),
  // Its last frame is shown first.
  image('1', 4, { instanceNumber: 4, numberOfFrames: 3, frames: [{ frame: 2 }, { frame: 0 }, { frame: 1 }] }),
  image('2', 1, { kind: 'document', hasPixelData: false }),
  image('3', 1, { kind: 'presentationState', hasPixelData: false }),
]).patients[0]!.studies

const one = (sopInstanceUID: string, ...frames: number[]) => ({ sopInstanceUID, ...(frames.length > 0 ? { frames } : {}) })

it('finds images by the frames before them, each once, and lists what is no image or not there last', () => {
  const { images, imageIdsBySeries } = resolveKeyImages(study!, [
    { label: 'First', isWarning: false, images: [one('gone'), one('1.3'), one('1.1')] },
    { label: 'Second', isWarning: false, images: [one('1.3'), one('1.2', 4), one('1.4', 3), one('2.1'), one('3.1'), one('1.2', 6)] },
  ])
  expect(images.map(({ key, label, place }) => [key, label, place?.slice])).toEqual([
    ['1.3 1', 'First', 7], ['1.1 1', 'First', 1], ['1.2 4', 'Second', 5], ['1.4 3', 'Second', 8],
    ['gone 1', 'First', undefined], ['2.1 1', 'Second', undefined], ['3.1 1', 'Second', undefined], ['1.2 6', 'Second', undefined],
  ])
  expect([...imageIdsBySeries].map(([series, ids]) => [series, ids.size])).toEqual([['1', 4]])
})

it('says what is wrong with an image, in all its frames, whoever else finds it important', () => {
  const { images, imageIdsBySeries, warnings } = resolveKeyImages(study!, [
    { label: 'Of Interest', isWarning: false, images: [one('1.1'), one('1.2', 4), one('1.3')] },
    { label: 'Rejected', isWarning: true, images: [one('1.2'), one('1.3')] },
    { label: 'Blurred', isWarning: true, images: [one('1.3')] },
  ])
  expect(images.map(({ key, label }) => [key, label])).toEqual([
    ['1.1 1', 'Of Interest'], ['1.2 4', 'Rejected'], ['1.3 1', 'Rejected, Blurred'], ['1.2 1', 'Rejected'],
  ])
  expect(imageIdsBySeries.get('1')?.size).toBe(1)
  expect([...warnings.values()]).toEqual([...Array.from({ length: 5 }, () => 'Rejected'), 'Rejected, Blurred'])
})

it.each([
  ['leads linked cells to the image that was chosen', true],
  ['leads none if another series was chosen before the image was there', false],
])('%s', async (_, isShown) => {
  const cell = { goTo: async () => isShown, loader: { state: { getState: () => ({ broken: new Set() }) } } }
  vi.mocked(changeSlotSeries).mockImplementation((_slot, _series, _image, then) => then?.(cell as never))
  vi.mocked(noteMove).mockClear()
  const { images: [image] } = resolveKeyImages(study!, [{ label: 'First', isWarning: false, images: [one('1.3')] }])
  jumpToKeyImage(image!.place!)
  await settle()
  expect(noteMove).toHaveBeenCalledTimes(isShown ? 1 : 0)
})
