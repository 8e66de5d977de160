/** Draws on a canvas, and again whenever the browser gives it back empty, as it does after the graphics process has crashed. */
export function keepDrawn(canvas: HTMLCanvasElement, draw: (canvas: HTMLCanvasElement) => void): void {
  draw(canvas)
  canvas.oncontextrestored = () => draw(canvas)
}
