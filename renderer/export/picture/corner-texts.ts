/** Draws the texts in the corners of a picture. They are light in both themes, since the image behind them is dark. */
import type { Size } from '#shared/geometry/view-place.ts'
import { outlineTexts } from '../../imaging/index.ts'
import { i18n } from '../../ui/index.ts'
import { buildViewportOverlayLines, type OverlayContext } from '../../viewer/index.ts'
import type { PlacedTexts, TextBox } from './side-letters.ts'

const FONT = 'system-ui, sans-serif'
const LINE_HEIGHT = 1.45
const TEXT = 'rgba(255,255,255,0.88)'
const PATIENT = 'rgba(255,255,255,0.95)'
const BANNER = '#f0a8a8'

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
function linesToStepDown(left: readonly string[], right: readonly string[], fit: (one: string, other: string) => boolean): number {
  const steps = left.findIndex((_, steps) => right.every((text, line) => left[line + steps] === undefined || fit(left[line + steps]!, text)))
  return steps < 0 ? left.length : steps
}

/** Finds the places of the texts. They are drawn later, on top of all else. */
export function placeCornerTexts(context: CanvasRenderingContext2D, { about, anonymize, scaleRoom }: CornerTexts): PlacedTexts {
  const { width, height } = context.canvas
  const fontSize = Math.max(10, Math.round(width / 120))
  const line = fontSize * LINE_HEIGHT
  const margin = Math.max(10, Math.round(width * 0.012))
  const left = margin + Math.round(width * 0.08)
  const right = width - margin

  context.save()
  context.font = `${fontSize}px ${FONT}`
  const written: (TextBox & { readonly text: string; readonly colour: string })[] = []
  const write = (texts: readonly string[], x: number, y: number, colour: string) => {
    for (const [index, text] of texts.entries()) {
      const top = y + index * line
      const { width } = context.measureText(text)
      const left = x === right ? x - width : x
      written.push({ text, colour, left, right: left + width, top, bottom: top + fontSize })
    }
  }
  const fit = (one: string, other: string) => context.measureText(one).width + context.measureText(other).width + margin <= right - left
  const lines = buildViewportOverlayLines(about, { anonymize, includePatientOnImage: true }, i18n.getFixedT(null, 'viewer'))
  const { bannerLine, topLeft, topRightPhi, topRight, bottomLeft, bottomRight } = lines

  const banner = bannerLine ? [bannerLine] : []
  write(banner, left, margin, BANNER)
  write(topLeft, left, margin + banner.length * line, PATIENT)

  const rightFoot = height - margin - Math.max(0, scaleRoom.height - margin)
  const bottomRightTop = rightFoot - bottomRight.length * line
  const areBeside = bottomLeft.every((one) => left + context.measureText(one).width + margin <= width - scaleRoom.width && bottomRight.every((other) => fit(one, other)))
  const bottomLeftTop = (areBeside ? height - margin : bottomRightTop) - bottomLeft.length * line
  write(bottomRight, right, bottomRightTop, TEXT)
  write(bottomLeft, left, bottomLeftTop, TEXT)

  const beside = topRightPhi.length > 0 ? topRightPhi : topRight
  const top = margin + linesToStepDown([...banner, ...topLeft], beside, fit) * line
  write(beside, right, top, topRightPhi.length > 0 ? PATIENT : TEXT)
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
