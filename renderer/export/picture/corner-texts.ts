/** Draws the texts in the corners of a picture. They are light in both themes, since the image behind them is dark. */
import { i18n } from '../../ui/index.ts'
import { buildViewportOverlayLines, type OverlayContext } from '../../viewer/index.ts'

const FONT = 'system-ui, sans-serif'
const LINE_HEIGHT = 1.45
const TEXT = 'rgba(255,255,255,0.88)'
const PATIENT = 'rgba(255,255,255,0.95)'
const BANNER = '#f0a8a8'

type CornerTexts = {
  readonly about: OverlayContext
  readonly anonymize: boolean
  /** The height that the scale bar takes up in the lower right corner, in pixels of the picture. */
  readonly scaleRoom: number
}

export function drawCornerTexts(context: CanvasRenderingContext2D, { about, anonymize, scaleRoom }: CornerTexts): void {
  const { width, height } = context.canvas
  const fontSize = Math.max(10, Math.round(width / 120))
  const line = fontSize * LINE_HEIGHT
  const margin = Math.max(10, Math.round(width * 0.012))
  // On screen the left edge belongs to the controls of the cell, so the texts keep the same distance here.
  const left = margin + Math.round(width * 0.08)
  const right = width - margin

  context.save()
  context.font = `${fontSize}px ${FONT}`
  context.textBaseline = 'top'
  context.shadowColor = 'rgba(0,0,0,0.9)'
  context.shadowBlur = 4
  // On white parts of an image, the shadow alone would leave the texts unreadable.
  context.strokeStyle = 'rgba(0,0,0,0.6)'
  context.lineWidth = fontSize / 5
  context.lineJoin = 'round'
  const write = (texts: readonly string[], x: number, y: number, colour: string) => {
    context.textAlign = x === right ? 'right' : 'left'
    context.fillStyle = colour
    for (const [index, text] of texts.entries()) {
      context.strokeText(text, x, y + index * line, right - left)
      context.fillText(text, x, y + index * line, right - left)
    }
  }
  const widthOf = (text = '') => context.measureText(text).width
  const aboveFoot = (texts: readonly string[]) => height - margin - texts.length * line
  const lines = buildViewportOverlayLines(about, { anonymize, includePatientOnImage: true }, i18n.getFixedT(null, 'viewer'))
  const { bannerLine, topLeft, topRightPhi, topRight, bottomLeft, bottomRight } = lines
  const belowBanner = bannerLine ? margin + line : margin
  if (bannerLine) write([bannerLine], left, margin, BANNER)
  write(topLeft, left, belowBanner, PATIENT)
  // In a small picture the banner and the patient's name do not fit side by side.
  const hasRoom = left + widthOf(bannerLine) + margin < right - widthOf(topRightPhi[0])
  write(topRightPhi, right, hasRoom ? margin : belowBanner, PATIENT)
  write(topRight, right, margin, TEXT)
  write(bottomLeft, left, aboveFoot(bottomLeft), TEXT)
  write(bottomRight, right, aboveFoot(bottomRight) - Math.max(0, scaleRoom - margin), TEXT)
  context.restore()
}
