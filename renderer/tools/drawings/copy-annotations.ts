/**
 * An independent copy of what tools keep in their annotations, which structured cloning refuses: functions are left
 * out, and an object that is reached twice, or through itself, is copied once.
 */
export function copyAnnotations<Value>(value: Value): Value {
  const copies = new Map<object, unknown>()
  const copy = (from: unknown): unknown => {
    if (typeof from === 'function') return undefined
    if (typeof from !== 'object' || from === null) return from
    const known = copies.get(from)
    if (known) return known
    if (ArrayBuffer.isView(from) || from instanceof ArrayBuffer) return remember(from, structuredClone(from))
    if (Array.isArray(from)) {
      const list = remember(from, [] as unknown[])
      for (const item of from) list.push(copy(item))
      return list
    }
    const record = remember(from, {} as Record<string, unknown>)
    for (const [key, item] of Object.entries(from)) if (typeof item !== 'function') record[key] = copy(item)
    return record
  }
  const remember = <Copy>(from: object, made: Copy): Copy => {
    copies.set(from, made)
    return made
  }
  return copy(value) as Value
}
