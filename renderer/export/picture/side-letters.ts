/** Writes at the edges of a picture which side of the patient lies there, clear of the texts that it has already. */
import type { PictureSides } from '#shared/geometry/body-planes.ts'

/** Where a text lies, in pixels of the picture. */
export type TextBox = { readonly left: number; readonly right: number; readonly top: number; readonly bottom: number }

/** Texts whose places in a picture are known before they are drawn. */
export type PlacedTexts = { readonly boxes: readonly TextBox[]; draw(): void }

type Surroundings = {
  readonly texts: readonly TextBox[]
  /** The height that the scale bar takes up at the foot. */
  readonly scaleRoom: number
}

const meet = (one: TextBox, other: TextBox) =>
  one.left < other.right && other.left < one.right && one.top < other.bottom && other.top < one.bottom

/** A mirrored picture without sides says so instead, at its top alone. */
export function placeSideLetters(context: CanvasRenderingContext2D, sides: PictureSides | { readonly top: string }, { texts, scaleRoom }: Surroundings): PlacedTexts {
  const { width, height } = context.canvas
  const fontSize = Math.max(12, Math.round(width / 90))
  const margin = Math.max(10, Math.round(width * 0.012))
  const font = `600 ${fontSize}px system-ui, sans-serif`
  context.save()
  context.font = font
  const halfOf = (letters: string) => context.measureText(letters).width / 2
  const boxAt = (letters: string, x: number, y: number): TextBox => {
    // "I" close to a figure would be read as 1.
    const half = halfOf(letters) + (letters.includes('I') ? fontSize : 2)
    return { left: x - half, right: x + half, top: y - fontSize / 2, bottom: y + fontSize / 2 }
  }
  /** Takes the first place that is clear of all texts. A very small picture may have none. */
  const placed = (letters: string, x: number, places: readonly number[], lastResort = places.at(-1)!) =>
    ({ letters, x, y: places.find((y) => !texts.some((text) => meet(text, boxAt(letters, x, y)))), lastResort })
  const steps = Array.from({ length: Math.ceil(height / 3 / fontSize) }, (_, index) => index)
  /** From an edge towards the middle. */
  const inwards = (from: number, step: number) => steps.map((index) => from + index * step)
  /** From the middle towards the corners, the lower one first, since more is written above. */
  const outwards = steps.slice(0, -1).flatMap((index) => [height / 2 + index * fontSize, height / 2 - index * fontSize])
  const all = [
    placed(sides.top, width / 2, inwards(margin + fontSize / 2, fontSize)),
    ...('left' in sides ? [
      placed(sides.bottom, width / 2, inwards(height - Math.max(margin, scaleRoom) - fontSize / 2, -fontSize)),
      placed(sides.left, margin + halfOf(sides.left), outwards, height / 2),
      placed(sides.right, width - margin - halfOf(sides.right), outwards, height / 2),
    ] : []),
  ]
  // Nobody must take the patient's left for his right, so one of the texts that tell them apart stands even on another text.
  const leftAndRight = all.filter(({ letters }) => all.length === 1 || /[LR]/.test(letters))
  const needed = leftAndRight.some(({ y }) => y !== undefined) ? undefined : leftAndRight[0]
  const shown = all.flatMap((each) => {
    const y = each === needed ? each.lastResort : each.y
    return y === undefined ? [] : { letters: each.letters, x: each.x, y }
  })
  const boxes = shown.map(({ letters, x, y }) => boxAt(letters, x, y))
  context.restore()

  const draw = () => {
    context.save()
    context.font = font
    context.textAlign = 'center'
    context.textBaseline = 'middle'
    context.fillStyle = '#fff'
    // Without a dark edge they could not be read on white parts of an image.
    context.strokeStyle = 'rgba(0,0,0,0.75)'
    context.lineWidth = fontSize / 4
    context.lineJoin = 'round'
    for (const { letters, x, y } of shown) {
      context.strokeText(letters, x, y)
      context.fillText(letters, x, y)
    }
    context.restore()
  }
  return { boxes, draw }
}
