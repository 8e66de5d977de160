/**
 * Makes one picture of several views as they are on screen: the images, the drawings on them, and the texts marked with
 * `inPicture`.
 */

/** Props for an element whose text belongs into the picture. */
export const inPicture = { 'data-in-picture': '' } as const

export const COLOUR_BETWEEN_VIEWS = '#282d32'

type Place = { readonly x: number; readonly y: number; readonly width: number; readonly height: number }

async function drawDrawings(context: CanvasRenderingContext2D, layer: SVGSVGElement, { x, y, width, height }: Place): Promise<void> {
  const copy = layer.cloneNode(true) as SVGSVGElement
  const { clientWidth, clientHeight } = layer.parentElement!
  copy.removeAttribute('style')
  copy.setAttribute('viewBox', `0 0 ${clientWidth} ${clientHeight}`)
  copy.setAttribute('width', String(width))
  copy.setAttribute('height', String(height))
  const image = new Image()
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(new XMLSerializer().serializeToString(copy))}`
  await image.decode()
  context.drawImage(image, x, y, width, height)
}

function drawText(context: CanvasRenderingContext2D, element: HTMLElement, { x, y, width, height }: Place, scale: number): void {
  const { fontWeight, fontSize, fontFamily, color, backgroundColor } = getComputedStyle(element)
  context.fillStyle = backgroundColor
  context.fillRect(x, y, width, height)
  context.font = `${fontWeight} ${Number.parseFloat(fontSize) * scale}px ${fontFamily}`
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  context.fillStyle = color
  context.fillText(element.innerText, x + width / 2, y + height / 2)
}

/** Puts the views into one picture, as they are on screen. Answers undefined while none of them has an image. */
export async function pictureOfViews(frame: HTMLElement, background = COLOUR_BETWEEN_VIEWS): Promise<HTMLCanvasElement | undefined> {
  const scale = window.devicePixelRatio
  const { left, top, width, height } = frame.getBoundingClientRect()
  const placeOf = (element: Element): Place => {
    const rectangle = element.getBoundingClientRect()
    return {
      x: Math.round((rectangle.left - left) * scale),
      y: Math.round((rectangle.top - top) * scale),
      width: Math.round(rectangle.width * scale),
      height: Math.round(rectangle.height * scale),
    }
  }
  const isSeen = (element: Element) => element.getClientRects().length > 0
  const images = [...frame.querySelectorAll<HTMLCanvasElement>('.viewport-element canvas')].filter(isSeen)
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  // Drawings may end within a pixel. In a canvas with transparency, the saved picture would let through what lies
  // behind it there.
  const context = canvas.getContext('2d', { alpha: false })
  if (!context || images.length === 0) return undefined
  context.fillStyle = background
  context.fillRect(0, 0, canvas.width, canvas.height)
  for (const image of images) {
    const { x, y, width: shownWidth, height: shownHeight } = placeOf(image)
    context.drawImage(image, x, y, shownWidth, shownHeight)
  }
  for (const layer of [...frame.querySelectorAll<SVGSVGElement>('.svg-layer')].filter(isSeen)) {
    await drawDrawings(context, layer, placeOf(layer.parentElement!))
  }
  for (const text of [...frame.querySelectorAll<HTMLElement>('[data-in-picture]')].filter(isSeen)) {
    drawText(context, text, placeOf(text), scale)
  }
  return canvas
}
