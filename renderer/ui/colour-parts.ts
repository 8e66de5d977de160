import type { Vector3 } from '#shared/geometry/vectors.ts'

/** Reads the colour of a lesion, such as "rgb(220, 38, 38)" or "#dc2626". Answers red, green and blue from 0 to 255. */
export function colourParts(text: string): Vector3 {
  const hex = /^#([0-9a-f]{2})([0-9a-f]{2})([0-9a-f]{2})$/i.exec(text)
  const parts = hex ? hex.slice(1).map((part) => Number.parseInt(part, 16)) : (text.match(/[\d.]+/g) ?? []).map(Number)
  return parts.length >= 3 ? [parts[0]!, parts[1]!, parts[2]!] : [220, 38, 38]
}
