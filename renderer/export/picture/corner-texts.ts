/** Draws the texts in the corners of a picture. They are light in both themes, since the image behind them is dark. */
import type { Size } from '#shared/geometry/view-place.ts'
import { outlineTexts } from '../../imaging/index.ts'
import { i18n } from '../../ui/index.ts'
import { buildViewportOverlayLines, textsIn, type OverlayContext, type OverlayText } from '../../viewer/index.ts'
import type { PlacedTexts, TextBox } from './side-letters.ts'

export const FONT = 'system-ui, sans-serif'
export const LINE_HEIGHT = 1.45
const [QUIET, CLEAR] = ['rgba(255,255,255,0.88)', 'rgba(255,255,255,0.95)']
const COLOURS: Readonly<Record<OverlayText, string>> = {
  banner: '#f0a8a8', numbers: CLEAR, patient: CLEAR, series: QUIET, slice: QUIET, phase: QUIET, window: QUIET, technical: QUIET,
}

type Line = { readonly text: string; readonly colour: string; readonly width: number }

type CornerTexts = {
  readonly about: OverlayContext
  readonly anonymize: boolean
  /** What the scale bar takes up in the lower right corner, in pixels of the picture. */
  readonly scaleRoom: Size
}

/**
 * Texts in both corners share their lines where there is room for both. In a small picture those on the right begin further
 * down. Answers by how many lines.
 */
function linesToStepDown(left: readonly Line[], right: readonly Line[], fit: (one: Line, other: Line) => boolean): number {
  const steps = left.findIndex((_, steps) => right.every((other, line) => left[line + steps] === undefined || fit(left[line + steps]!, other)))
  return steps < 0 ? left.length : steps
}

/** In pixels of a picture of this width. */
export const cornerTextSize = (width: number): number => Math.max(10, Math.round(width / 120))

/** Finds the places of the texts. They are drawn later, on top of all else. */
export function placeCornerTexts(context: CanvasRenderingContext2D, { about, anonymize, scaleRoom }: CornerTexts): PlacedTexts {
  const { width, height } = context.canvas
  const fontSize = cornerTextSize(width)
  const lineHeight = fontSize * LINE_HEIGHT
  const margin = Math.max(10, Math.round(width * 0.012))
  const left = margin + Math.round(width * 0.08)
  const right = width - margin

  context.save()
  context.font = `${fontSize}px ${FONT}`
  const lines = buildViewportOverlayLines(about, { anonymize, includePatientOnImage: true }, i18n.getFixedT(null, 'viewer'))
  const linesIn = (corner: Parameters<typeof textsIn>[0]): readonly Line[] =>
    textsIn(corner).flatMap((name) => lines[name].map((text) => ({ text, colour: COLOURS[name], width: context.measureText(text).width })))
  const written: (TextBox & Line)[] = []
  const write = (lines: readonly Line[], x: number, y: number) => {
    for (const [index, line] of lines.entries()) {
      const top = y + index * lineHeight
      const left = x === right ? x - line.width : x
      written.push({ ...line, left, right: left + line.width, top, bottom: top + fontSize })
    }
  }
  const fit = (one: Line, other: Line) => one.width + other.width + margin <= right - left

  const [topLeft, topRight] = [linesIn('topLeft'), linesIn('topRight')]
  write(topLeft, left, margin)
  write(topRight, right, margin + linesToStepDown(topLeft, topRight, fit) * lineHeight)

  const [bottomLeft, bottomRight] = [linesIn('bottomLeft'), linesIn('bottomRight')]
  const rightFoot = height - margin - Math.max(0, scaleRoom.height - margin)
  const bottomRightTop = rightFoot - bottomRight.length * lineHeight
  const areBeside = bottomLeft.every((one) => left + one.width + margin <= width - scaleRoom.width && bottomRight.every((other) => fit(one, other)))
  write(bottomRight, right, bottomRightTop)
  write(bottomLeft, left, (areBeside ? height - margin : bottomRightTop) - bottomLeft.length * lineHeight)
  context.restore()

  const draw = () => {
    context.save()
    context.font = `${fontSize}px ${FONT}`
    context.textBaseline = 'top'
    outlineTexts(context, fontSize)
    for (const { text, colour, left, top } of written) {
      context.fillStyle = colour
      context.strokeText(text, left, top)
      context.fillText(text, left, top)
    }
    context.restore()
  }
  return { boxes: written, draw }
}
