/** An ultrasound machine may write anywhere on its image, so the name of the patient stands above the image, which becomes a little smaller. */
import { drawImage, type ImagePicture, type PictureSize } from '../../imaging/index.ts'
import { cornerTextSize, FONT, LINE_HEIGHT } from './corner-texts.ts'

/** Of a very small picture, the image still has the greater part. */
const MOST_OF_HEIGHT = 0.3

/** Puts as many texts on each line as there is room for. */
export function linesOf(texts: readonly string[], fits: (line: string) => boolean): readonly string[] {
  const lines: string[] = []
  for (const text of texts) {
    const longer = `${lines.at(-1)} · ${text}`
    if (lines.length > 0 && fits(longer)) lines[lines.length - 1] = longer
    else lines.push(text)
  }
  return lines
}

/** Answers undefined while the viewport shows nothing. */
export function drawBelowName(viewportId: string, { width, height, scale }: PictureSize, texts: readonly string[]): ImagePicture | undefined {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  const fontSize = cornerTextSize(width)
  const lineHeight = fontSize * LINE_HEIGHT
  context.font = `${fontSize}px ${FONT}`
  context.textBaseline = 'middle'
  const lines = linesOf(texts, (line) => context.measureText(line).width <= width - 2 * fontSize)
    .slice(0, Math.max(1, Math.floor((height * MOST_OF_HEIGHT) / lineHeight)))
  const top = Math.ceil(lines.length * lineHeight)
  const image = drawImage(viewportId, { width, height: height - top, scale: (scale * (height - top)) / height })
  if (!image) return undefined
  context.fillStyle = '#000'
  context.fillRect(0, 0, width, top)
  context.fillStyle = '#fff'
  for (const [index, line] of lines.entries()) context.fillText(line, fontSize, (index + 0.5) * lineHeight)
  context.drawImage(image.canvas, 0, top)
  return { canvas, fromViewport: new DOMMatrix().translate(0, top).multiply(image.fromViewport) }
}
