/** Measures what the user wrote on an image, and breaks it into lines. */

type TextSize = { readonly width: number; readonly height: number }

const pen = globalThis.document?.createElement('canvas').getContext('2d')

/** Asks for the page's font once, and not for each of the many words that are measured whenever drawings are drawn. */
function widthsIn(fontSize: string, weight = 400): (text: string) => number {
  if (pen) pen.font = `${weight} ${fontSize} ${getComputedStyle(document.body).fontFamily}`
  return (text) => pen?.measureText(text).width ?? 0
}

/** `fontSize` is in pixels, as in "14px". */
export function sizeOfLines(lines: readonly string[], fontSize: string, weight?: number): TextSize {
  return { width: Math.max(0, ...lines.map(widthsIn(fontSize, weight))), height: (lines.length * 1.2 + 0.2) * Number.parseFloat(fontSize) }
}

/** Lines are at most so many times as wide as their letters are high. */
const WIDEST = 20

/** Breaks a text between its words, so that it covers little of the image. Only a word that is too long for a line is broken itself. */
export function linesOf(text: string, fontSize: string, room: number): string[] {
  const widest = Math.min(WIDEST * Number.parseFloat(fontSize), room)
  const widthOf = widthsIn(fontSize)
  const fitting = (word: string): readonly string[] => {
    const width = widthOf(word)
    if (width <= widest || word.length < 2) return [word]
    const letters = Math.max(1, Math.floor((word.length * widest) / width))
    return [word.slice(0, letters), ...fitting(word.slice(letters))]
  }
  return text.split(' ').flatMap(fitting).reduce<string[]>((lines, word) => {
    const longer = [...lines.slice(-1), word].join(' ')
    return widthOf(longer) <= widest ? [...lines.slice(0, -1), longer] : [...lines, word]
  }, [])
}
