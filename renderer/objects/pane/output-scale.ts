/** On a larger canvas browsers draw nothing at all. */
const MAX_CANVAS_PIXELS = 16_000_000

/**
 * The number of device pixels for each CSS pixel of a canvas: as many as the screen has, unless the canvas would become
 * too large.
 */
export function cappedOutputScale(width: number, height: number, devicePixelRatio: number): number {
  const ratio = Number.isFinite(devicePixelRatio) && devicePixelRatio > 0 ? devicePixelRatio : 1
  const area = width * height
  return width > 0 && height > 0 && area * ratio ** 2 > MAX_CANVAS_PIXELS ? Math.sqrt(MAX_CANVAS_PIXELS / area) : ratio
}

/** Gives a canvas a size in CSS pixels. Answers how many of its own pixels each CSS pixel has. */
export function sizeCanvas(canvas: HTMLCanvasElement, width: number, height: number): number {
  const scale = cappedOutputScale(width, height, window.devicePixelRatio)
  canvas.width = Math.max(1, Math.floor(width * scale))
  canvas.height = Math.max(1, Math.floor(height * scale))
  canvas.style.width = `${width}px`
  canvas.style.height = `${height}px`
  return scale
}
