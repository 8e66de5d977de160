import { image } from '../source/host-stub.ts'
import { expect, it } from 'vitest'
import { buildDicomIndex } from '#shared/study-index.ts'
import { resolveKeyImages } from './key-images.ts'

const [study] = buildDicomIndex([
  image('1', 1, { instanceNumber: 1 }),
  image('1', 2, { instanceNumber: 2, numberOfFrames: 5 }),
  image('1', 3, { instanceNumber: 3 }),
  image('2', 1, { kind: 'document', hasPixelData: false }),
]).patients[0]!.studies

it('finds images by the frames before them, each once, and lists those that are not there last', () => {
  const { images, slicesBySeries } = resolveKeyImages(study!.series, [
    { label: 'First', sopInstanceUIDs: ['gone', ' 1.3 ', '', '1.1'] },
    { label: 'Second', sopInstanceUIDs: ['1.3', '1.2', '2.1'] },
  ])
  expect(images.map(({ sopInstanceUID, label, place }) => [sopInstanceUID, label, place?.sliceIndex0])).toEqual([
    ['1.3', 'First', 6], ['1.1', 'First', 0], ['1.2', 'Second', 1], ['gone', 'First', undefined], ['2.1', 'Second', undefined],
  ])
  expect([...slicesBySeries]).toEqual([['1', new Set([6, 0, 1])]])
})
