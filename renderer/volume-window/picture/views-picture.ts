/**
 * Makes one picture of several views as they are on screen: the images, the drawings on them, and the texts marked with
 * `inPicture`.
 */

/** Props for an element whose text belongs into the picture. */
export const inPicture = { 'data-in-picture': '' } as const

export const COLOUR_BETWEEN_VIEWS = '#282d32'

type Place = { readonly x: number; readonly y: number; readonly width: number; readonly height: number }

/** Draws a part of the picture as it was when the picture was asked for. */
type Paint = (context: CanvasRenderingContext2D) => Promise<void> | void

function drawingsIn(layer: SVGSVGElement, { x, y, width, height }: Place): Paint {
  const copy = layer.cloneNode(true) as SVGSVGElement
  const { clientWidth, clientHeight } = layer.parentElement!
  copy.removeAttribute('style')
  copy.setAttribute('viewBox', `0 0 ${clientWidth} ${clientHeight}`)
  copy.setAttribute('width', String(width))
  copy.setAttribute('height', String(height))
  const image = new Image()
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(new XMLSerializer().serializeToString(copy))}`
  return async (context) => {
    await image.decode()
    context.drawImage(image, x, y, width, height)
  }
}

function textIn(element: HTMLElement, { x, y, width, height }: Place, scale: number): Paint {
  const { fontWeight, fontSize, fontFamily, color, backgroundColor } = getComputedStyle(element)
  const text = element.innerText
  const font = `${fontWeight} ${Number.parseFloat(fontSize) * scale}px ${fontFamily}`
  return (context) => {
    context.fillStyle = backgroundColor
    context.fillRect(x, y, width, height)
    context.font = font
    context.textAlign = 'center'
    context.textBaseline = 'middle'
    context.fillStyle = color
    context.fillText(text, x + width / 2, y + height / 2)
  }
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
  // The user may scroll on before the drawings are decoded, so all of them are read now.
  const paints = [
    ...[...frame.querySelectorAll<SVGSVGElement>('.svg-layer')].filter(isSeen).map((layer) => drawingsIn(layer, placeOf(layer.parentElement!))),
    ...[...frame.querySelectorAll<HTMLElement>('[data-in-picture]')].filter(isSeen).map((text) => textIn(text, placeOf(text), scale)),
  ]
  for (const paint of paints) await paint(context)
  return canvas
}
