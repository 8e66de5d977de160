/**
 * Makes one picture of what a frame shows: the images, the drawings on them, and the texts marked with `inPicture` or
 * `nameInPicture`.
 */

import type { Size } from '#shared/geometry/view-place.ts'
import { annotationsPicture, outlineTexts, viewportIdAt } from '../../imaging/index.ts'

/** Props for an element whose text belongs into the picture, as it is on screen. */
export const inPicture = { 'data-in-picture': 'text' } as const

/** Props for an element that names the view. In the picture, the name is as large as suits its size. */
export const nameInPicture = { 'data-in-picture': 'name' } as const

/** How far the name is from the upper left corner, and how large it is, as shares of the picture's width or height. */
const [NAME_EDGE, NAME_SIZE, SMALLEST_NAME_PX] = [0.02, 1 / 80, 12]
/** The height of a line, as a share of that of its letters. */
const NAME_LINE = 1.3

/** Where the name of a view stands in a picture of this size. The texts of drawings keep off it on screen, too, where it is smaller. */
export const namePlaceIn = ({ width, height }: Size) =>
  ({ left: width * NAME_EDGE, top: height * NAME_EDGE, fontSize: Math.max(SMALLEST_NAME_PX, width * NAME_SIZE) })

/** The same place as the style of an element, within a container of the picture's size. */
export const STYLE_OF_NAME_PLACE = {
  top: `${NAME_EDGE * 100}cqh`,
  left: `${NAME_EDGE * 100}cqw`,
  fontSize: `max(${SMALLEST_NAME_PX}px, ${NAME_SIZE * 100}cqw)`,
  fontWeight: 600,
  lineHeight: NAME_LINE,
} as const

/** Attribute of the parts of drawings that only help whoever works on them. */
export const SCREEN_ONLY = 'data-screen-only'

type Place = { readonly x: number; readonly y: number; readonly width: number; readonly height: number }

/** Draws a part of the picture as it was when the picture was asked for. */
type Paint = (context: CanvasRenderingContext2D) => Promise<void> | void

function drawingsIn(layer: SVGSVGElement, { x, y, width, height }: Place): Paint {
  const viewportId = viewportIdAt(layer)
  const copy = viewportId === undefined ? (layer.cloneNode(true) as SVGSVGElement) : annotationsPicture(viewportId, { features: true })
  if (!copy) return () => {}
  const { clientWidth, clientHeight } = layer.parentElement!
  for (const part of copy.querySelectorAll(`[${SCREEN_ONLY}]`)) part.remove()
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
  const sizePx = Number.parseFloat(fontSize) * scale
  return (context) => {
    context.save()
    context.fillStyle = backgroundColor
    context.fillRect(x, y, width, height)
    context.font = `${fontWeight} ${sizePx}px ${fontFamily}`
    context.textAlign = 'center'
    context.textBaseline = 'middle'
    outlineTexts(context, sizePx)
    context.fillStyle = color
    context.strokeText(text, x + width / 2, y + height / 2)
    context.fillText(text, x + width / 2, y + height / 2)
    context.restore()
  }
}

function nameIn({ innerText: name }: HTMLElement): Paint {
  return (context) => {
    const { left, top, fontSize } = namePlaceIn(context.canvas)
    context.save()
    context.font = `600 ${fontSize}px system-ui, sans-serif`
    context.textAlign = 'left'
    context.textBaseline = 'top'
    outlineTexts(context, fontSize)
    context.fillStyle = 'rgba(255,255,255,0.92)'
    for (const [index, line] of name.split('\n').entries()) {
      const y = top + index * fontSize * NAME_LINE
      context.strokeText(line, left, y)
      context.fillText(line, left, y)
    }
    context.restore()
  }
}

/** Takes the picture of all within the borders of the frame. Answers undefined while no view there has an image. */
export async function pictureOfViews(frame: HTMLElement, background = '#000'): Promise<HTMLCanvasElement | undefined> {
  const scale = window.devicePixelRatio
  const outside = frame.getBoundingClientRect()
  const [left, top] = [outside.left + frame.clientLeft, outside.top + frame.clientTop]
  const [width, height] = [outside.width - 2 * frame.clientLeft, outside.height - 2 * frame.clientTop]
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
  const textsIn = (kind: string) => [...frame.querySelectorAll<HTMLElement>(`[data-in-picture='${kind}']`)].filter(isSeen)
  // The user may scroll on before the drawings are decoded, so all of them are read now.
  const paints = [
    ...[...frame.querySelectorAll<SVGSVGElement>('.svg-layer')].filter(isSeen).map((layer) => drawingsIn(layer, placeOf(layer.parentElement!))),
    ...textsIn('text').map((text) => textIn(text, placeOf(text), scale)),
    ...textsIn('name').map(nameIn),
  ]
  for (const paint of paints) await paint(context)
  return canvas
}
