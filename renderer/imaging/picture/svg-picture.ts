/** Draws an SVG at the origin of the context, in the units of its own view box and as sharp as the context allows. */
export async function drawSvg(context: CanvasRenderingContext2D, svg: SVGSVGElement): Promise<void> {
  const { width, height } = svg.viewBox.baseVal
  const copy = svg.cloneNode(true) as SVGSVGElement
  copy.setAttribute('width', String(width))
  copy.setAttribute('height', String(height))
  copy.removeAttribute('style')
  const { a, b } = context.getTransform()
  const scale = Math.hypot(a, b)
  // In a small picture, lines would be thinner than its pixels, and one could not see to which drawing a text belongs.
  for (const line of scale < 1 ? copy.querySelectorAll('[stroke-width]') : []) {
    line.setAttribute('stroke-width', String(Number.parseFloat(line.getAttribute('stroke-width')!) / scale))
  }
  const image = new Image()
  await new Promise((resolve, reject) => {
    image.onload = resolve
    image.onerror = () => reject(new Error('Failed to rasterize annotations'))
    image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(new XMLSerializer().serializeToString(copy))}`
  })
  context.drawImage(image, 0, 0, width, height)
}
