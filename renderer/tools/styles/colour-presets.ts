/** Colours that drawings can have, as "#" and six hex digits in capitals. */

export const COLOUR_PRESETS = [
  { id: 'green', hex: '#5BE38A' },
  { id: 'red', hex: '#FF6B5E' },
  { id: 'white', hex: '#FFFFFF' },
  { id: 'black', hex: '#000000' },
] as const

/** Nothing for what is no colour. */
export function normalisedHex(text: unknown): string | undefined {
  return typeof text === 'string' && /^#[0-9a-f]{6}$/i.test(text) ? text.toUpperCase() : undefined
}

type Rgb = readonly [red: number, green: number, blue: number]

const partsOf = (hex: string) => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)) as unknown as Rgb

/** As the toolkit wants it. */
export const rgbText = (hex: string): string => `rgb(${partsOf(hex).join(', ')})`

/** What a selected drawing of this colour has: a third of the way to white, or halfway to the program's own colour where it is light. */
export function selectionColour(hex: string): string {
  const colour = partsOf(hex)
  const [red, green, blue] = colour
  const isLight = red * 0.3 + green * 0.59 + blue * 0.11 > 200
  const [toward, share]: readonly [Rgb, number] = isLight ? [[20, 120, 190], 0.5] : [[255, 255, 255], 0.35]
  return `rgb(${colour.map((part, index) => Math.round(part + (toward[index]! - part) * share)).join(', ')})`
}
