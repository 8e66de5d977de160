export type PlainRecord = Readonly<Record<string, unknown>>

/** True for what JSON writes in braces. */
export function isPlainRecord(value: unknown): value is PlainRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
