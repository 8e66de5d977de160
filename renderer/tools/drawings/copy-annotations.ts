/**
 * Answers an independent copy. Tools keep functions in their annotations, which structured cloning refuses, and here are
 * left out. An object that is reached twice, or through itself, is copied once.
 */
export function copyAnnotations<Value>(value: Value): Value {
  const copies = new Map<object, unknown>()
  const copy = (from: unknown): unknown => {
    if (typeof from === 'function') return undefined
    if (typeof from !== 'object' || from === null) return from
    const known = copies.get(from)
    if (known) return known
    if (ArrayBuffer.isView(from) || from instanceof ArrayBuffer) return keep(from, structuredClone(from))
    if (Array.isArray(from)) {
      const list = keep(from, [] as unknown[])
      for (const item of from) list.push(copy(item))
      return list
    }
    const record = keep(from, {} as Record<string, unknown>)
    for (const [key, item] of Object.entries(from)) if (typeof item !== 'function') record[key] = copy(item)
    return record
  }
  const keep = <Copy>(from: object, made: Copy): Copy => {
    copies.set(from, made)
    return made
  }
  return copy(value) as Value
}
