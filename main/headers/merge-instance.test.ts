import { expect, test } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { mergeInstance } from './merge-instance.ts'

const listed: InstanceRecord = { filePath: '/IM1', hasPixelData: true, sopInstanceUID: '1.1', patientName: 'Doe^Jane', directoryRecordOrder: 3, isUnread: true }
const header: InstanceRecord = { filePath: '/IM1', hasPixelData: true, sopInstanceUID: '1.1', rows: 8 }

test('a directory completes the header of the image that it means, and lends no other one its patient', () => {
  expect(mergeInstance(listed, header)).toEqual({ ...header, patientName: 'Doe^Jane', directoryRecordOrder: 3 })
  const other = { ...header, sopInstanceUID: '1.2' }
  expect(mergeInstance(listed, other)).toEqual(other)
})

test.each<[Partial<InstanceRecord>, Partial<InstanceRecord>]>([
  [{}, { patientId: '1', patientName: 'Doe^Jane' }],
  [{ patientName: 'DOE^JANE' }, { patientId: '1', patientName: 'DOE^JANE' }],
  [{ patientName: 'Roe^Ann' }, { patientName: 'Roe^Ann' }],
  [{ patientId: '2' }, { patientId: '2' }],
])('a header that states %o of its patient gets from the directory what is his', (stated, expected) => {
  const { patientId, patientName } = mergeInstance({ ...listed, patientId: '1' }, { ...header, ...stated })
  expect({ patientId, patientName }).toEqual(expected)
})
