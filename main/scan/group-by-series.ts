import type { InstanceRecord } from '#shared/instance-record.ts'

/** Records of no series are left out. */
export function groupBySeries(records: Iterable<InstanceRecord>): Map<string, InstanceRecord[]> {
  const series = new Map<string, InstanceRecord[]>()
  for (const record of records) {
    if (!record.seriesInstanceUID) continue
    const group = series.get(record.seriesInstanceUID)
    if (group) group.push(record)
    else series.set(record.seriesInstanceUID, [record])
  }
  return series
}
