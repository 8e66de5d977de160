/** How results go from a parse thread to the host: records of one series are almost alike, so each tells only what is new. */
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { HeaderParseResult } from './parse-file.ts'

/** `change` holds the fields in which a record differs from the one before it. */
type PackedResult = HeaderParseResult | { readonly change: Partial<InstanceRecord> }

/** Answers a text, because threads hand over texts several times faster than objects. */
export function packResults(results: readonly HeaderParseResult[]): string {
  let before: InstanceRecord | undefined
  const packed = results.map((result): PackedResult => {
    const { instance } = result
    if (!instance) return result
    const change = before && changeOf(before, instance)
    before = instance
    return change ? { change } : result
  })
  return JSON.stringify(packed)
}

export function unpackResults(text: string): HeaderParseResult[] {
  let before: InstanceRecord | undefined
  return (JSON.parse(text) as PackedResult[]).map((result) => {
    if ('refusal' in result) return result
    // Fields taken over from the record before share their texts with it, which keeps a long series small in memory.
    before = 'change' in result ? { ...(before as InstanceRecord), ...result.change } : result.instance
    return { instance: before as InstanceRecord }
  })
}

/** What changes from one record to the next. Answers undefined if a field goes missing, which a change cannot express. */
function changeOf(before: InstanceRecord, after: InstanceRecord): Partial<InstanceRecord> | undefined {
  for (const key in before) if (!(key in after)) return undefined
  const change: Record<string, unknown> = {}
  for (const key in after) {
    const value = after[key as keyof InstanceRecord]
    if (!isSame(before[key as keyof InstanceRecord], value)) change[key] = value
  }
  return change
}

function isSame(left: unknown, right: unknown): boolean {
  if (left === right) return true
  if (!Array.isArray(left) || !Array.isArray(right) || left.length !== right.length) return false
  return left.every((value, index) => value === right[index])
}
