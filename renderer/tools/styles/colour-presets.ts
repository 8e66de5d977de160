/** The colours of drawings. They are written as "#" and six hex digits in capitals. */

export const COLOUR_PRESETS = [
  { id: 'green', hex: '#5BE38A' },
  { id: 'red', hex: '#FF6B5E' },
  { id: 'white', hex: '#FFFFFF' },
  { id: 'black', hex: '#000000' },
] as const

/** Writes the digits of a colour in capitals, so that equal colours are equal texts. Answers undefined for any other text. */
export function normalisedHex(text: unknown): string | undefined {
  return typeof text === 'string' && /^#[0-9a-f]{6}$/i.test(text) ? text.toUpperCase() : undefined
}

type Rgb = readonly [red: number, green: number, blue: number]

const partsOf = (hex: string) => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)) as unknown as Rgb

/** The colour in the form that the toolkit takes. */
export const rgbText = (hex: string): string => `rgb(${partsOf(hex).join(', ')})`

/** The colour of a drawing while it is selected: lighter, or bluish where a light colour could not become noticeably lighter. */
export function selectionColour(hex: string): string {
  const colour = partsOf(hex)
  const [red, green, blue] = colour
  const isLight = red * 0.3 + green * 0.59 + blue * 0.11 > 200
  const [toward, share]: readonly [Rgb, number] = isLight ? [[20, 120, 190], 0.5] : [[255, 255, 255], 0.35]
  return `rgb(${colour.map((part, index) => Math.round(part + (toward[index]! - part) * share)).join(', ')})`
}
