export type PlainRecord = Readonly<Record<string, unknown>>

/** Whether the value is what JSON writes in braces: neither a list nor null. */
export function isPlainRecord(value: unknown): value is PlainRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
