import { countDisplayableInstances, countDocumentInstances, isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { Steps } from '#shared/steps.ts'
import type { ScanResult } from '#shared/studies/scan-records.ts'
import { createIndexBuilder, LONG_SERIES, type DicomIndex } from '#shared/studies/study-index.ts'
import { lookAhead } from '../../viewer/index.ts'
import { listedSeries } from './find-series.ts'

export type ArrivedRecords = ReturnType<typeof arriveRecords>

/** Whether the file holds nothing that the study list could show or use, neither an image nor an object of another kind. */
const isSkipped = (record: InstanceRecord): boolean => !record.kind && !isDisplayableInstance(record)

/** The records of a source that have arrived, and the index that is made of them. */
export function arriveRecords() {
  const builder = createIndexBuilder()
  const byPath = new Map<string, InstanceRecord>()
  let unlisted: InstanceRecord[] = []
  let skipped = 0
  return {
    add(records: readonly InstanceRecord[]): void {
      for (const record of records) {
        const before = byPath.get(record.filePath)
        if (before && isSkipped(before)) skipped--
        if (isSkipped(record)) skipped++
        byPath.set(record.filePath, record)
      }
      unlisted.push(...records)
    },

    /** Brings the index up to date, which may take long for a large study. */
    *list(isMoreToCome = false): Steps<DicomIndex> {
      const records = unlisted
      unlisted = []
      const index = yield* builder.applyInSteps(records, isMoreToCome)
      for (const { series } of listedSeries(index).values()) if (!series.kind && series.instances.length >= LONG_SERIES) yield* lookAhead(series)
      return index
    },

    /** In the order in which they arrived. */
    all: (): Iterable<InstanceRecord> => byPath.values(),

    countSkipped: (): number => skipped,

    count(): Pick<ScanResult, 'dicomFiles' | 'displayableFiles' | 'documentFiles'> {
      const records = [...byPath.values()]
      return { dicomFiles: records.length, displayableFiles: countDisplayableInstances(records), documentFiles: countDocumentInstances(records) }
    },
  }
}
