import { expect, test } from 'vitest'
import type { InstanceRecord } from './instance-record.ts'
import { isSameObject } from './listed-object.ts'
import { withOwnUids } from './own-uids.ts'

const jane: InstanceRecord = {
  filePath: '/IM1', hasPixelData: true, sopInstanceUID: '1.1', seriesInstanceUID: '1', studyInstanceUID: '0', patientId: 'P1', patientName: 'Doe^Jane', instanceNumber: 1,
}

test.each<[string, Partial<InstanceRecord>, boolean]>([
  ['itself', {}, true],
  ['another image of the series', { sopInstanceUID: '1.2' }, false],
  ['another patient whose files were given the same UIDs', { patientId: 'P2' }, false],
  ['a patient of whom only the name is left', { patientId: undefined, patientName: 'Doe^John' }, false],
  ['an image that says less', { sopInstanceUID: undefined, patientId: undefined }, true],
  ['another series without UIDs of its images', { sopInstanceUID: undefined, seriesInstanceUID: '2' }, false],
  ['another image without a UID', { sopInstanceUID: undefined, instanceNumber: 2 }, false],
  ['what a DICOMDIR says of it in its own spelling', { isUnread: true, patientId: '0001', patientName: 'DOE JANE' }, true],
  ['what a DICOMDIR says of it since its study was joined to another', { isUnread: true, studyInstanceUID: '9' }, true],
  ['what a DICOMDIR says of another series', { isUnread: true, seriesInstanceUID: '2' }, false],
  ['what a DICOMDIR says of another image', { isUnread: true, sopInstanceUID: '1.2' }, false],
])('%s', (_, other, isSame) => {
  expect([isSameObject(jane, { ...jane, ...other }), isSameObject({ ...jane, ...other }, jane)]).toEqual([isSame, isSame])
})

test('images stay the same ones where those of one UID, or of none, have been numbered', () => {
  for (const sopInstanceUID of ['1.1', undefined]) {
    const images = [1, 2].map((instanceNumber) => ({ ...jane, sopInstanceUID, instanceNumber }))
    const numbered = withOwnUids(images)
    expect(images.map((image) => numbered.map((each) => isSameObject(image, each)))).toEqual([[true, false], [false, true]])
  }
})
