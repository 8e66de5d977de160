/** The texts in the corners of a picture. They are as light as on screen, since an image is dark in both themes. */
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
  /** In pixels of the picture: what the scale bar takes of the right corner, from the foot up. */
  readonly scaleRoom: number
}

export function drawCornerTexts(context: CanvasRenderingContext2D, { about, anonymize, scaleRoom }: CornerTexts): void {
  const { width, height } = context.canvas
  const fontSize = Math.max(10, Math.round(width / 120))
  const line = fontSize * LINE_HEIGHT
  const margin = Math.max(10, Math.round(width * 0.012))
  // There the cell has its controls.
  const left = margin + Math.round(width * 0.08)
  const right = width - margin

  context.save()
  context.font = `${fontSize}px ${FONT}`
  context.textBaseline = 'top'
  context.shadowColor = 'rgba(0,0,0,0.9)'
  context.shadowBlur = 4
  // The shadow alone would leave them unreadable on white.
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
  // In a small picture the two do not fit side by side.
  const hasRoom = left + widthOf(bannerLine) + margin < right - widthOf(topRightPhi[0])
  write(topRightPhi, right, hasRoom ? margin : belowBanner, PATIENT)
  write(topRight, right, margin, TEXT)
  write(bottomLeft, left, aboveFoot(bottomLeft), TEXT)
  write(bottomRight, right, aboveFoot(bottomRight) - Math.max(0, scaleRoom - margin), TEXT)
  context.restore()
}
