import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { expect, test } from 'vitest'
import { makeDicom, type Attributes } from '../../tests/dicom/make-dicom.ts'
import { makeSeries } from '../../tests/dicom/make-series.ts'
import { parseHeaderOfBytes } from '../../workers/header-parse/parse-file.ts'
import { openScanFeed } from '../scan/scan-feed.ts'
import { createDiscFill } from './disc-fill.ts'

const files = (name: string, series: readonly Attributes[]) => series.map((attributes, index): [string, Buffer] => [`/${name}${index + 1}`, makeDicom(attributes)])

test('reading goes on with the slices, phase and series that the user views', () => {
  const heart = files('heart', makeSeries({ slices: 3, phases: 2 }))
  const bytes = new Map([...heart, ...files('head', makeSeries({ slices: 3 }, { SeriesNumber: 2 }))])
  const feed = openScanFeed('/', { signal: AbortSignal.abort() })
  const fill = createDiscFill(feed)
  for (const [file, content] of bytes) {
    const { instance } = parseHeaderOfBytes(file, content)
    feed.put(instance as InstanceRecord)
    fill.add(instance as InstanceRecord)
  }
  const readNext = (count: number) =>
    Array.from({ length: count }, () => {
      const file = fill.next() ?? ''
      fill.noteRead(file, bytes.get(file))
      return file.slice(1)
    })
  const [heartUid = '', headUid = ''] = fill.rows().map(({ seriesUID }) => seriesUID)

  expect(readNext(1)).toEqual(['heart1'])
  fill.focusOn(`${heartUid}:phase:2`, 1)
  expect(readNext(2)).toEqual(['heart5', 'heart6'])
  fill.focusOn(headUid, 99)
  expect(readNext(1)).toEqual(['head3'])
  fill.focusOn('unknown', 0)
  expect(readNext(6)).toEqual(['head1', 'head2', 'heart2', 'heart3', 'heart4', ''])
})

test('whoever waits for a file hears whether there is anything to show', async () => {
  const feed = openScanFeed('/', { signal: AbortSignal.abort() })
  const fill = createDiscFill(feed)
  const images = files('head', makeSeries({ slices: 2 }))
  for (const [file, content] of images) fill.add(parseHeaderOfBytes(file, content).instance as InstanceRecord)
  const waiting = images.map(([file]) => fill.whenRead(file))
  fill.noteRead('/head1', images[0]![1])
  fill.noteRead('/head2')
  expect(await Promise.all([...waiting, fill.whenRead('/head2')])).toEqual([true, false, false])
})
