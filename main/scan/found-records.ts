/** The records that a scan has found so far, one for each file, and how many of them are images or documents. */
import { isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { pathKey } from '../access/path-key.ts'

type FoundRecords = {
  /** Adds the record of a file. It replaces an earlier one of the same file. */
  put(record: InstanceRecord): void
  get(filePath: string): InstanceRecord | undefined
  all(): IterableIterator<InstanceRecord>
  counts(): { readonly dicomFiles: number; readonly displayableFiles: number; readonly documentFiles: number }
}

export function createFoundRecords(): FoundRecords {
  const records = new Map<string, InstanceRecord>()
  let displayableFiles = 0
  let documentFiles = 0

  const count = (record: InstanceRecord | undefined, by: 1 | -1) => {
    if (record?.kind === 'document') documentFiles += by
    if (record?.seriesInstanceUID && isDisplayableInstance(record)) displayableFiles += by
  }

  return {
    put(record) {
      const key = pathKey(record.filePath)
      count(records.get(key), -1)
      count(record, 1)
      records.set(key, record)
    },
    get: (filePath) => records.get(pathKey(filePath)),
    all: () => records.values(),
    counts: () => ({ dicomFiles: records.size, displayableFiles, documentFiles }),
  }
}
