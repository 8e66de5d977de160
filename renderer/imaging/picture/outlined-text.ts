/** The texts that the context writes from now on can be read on any part of an image. On white ones their shadow alone would not do. */
export function outlineTexts(context: CanvasRenderingContext2D, fontSize: number): void {
  context.shadowColor = 'rgba(0,0,0,0.9)'
  context.shadowBlur = 4
  context.strokeStyle = 'rgba(0,0,0,0.6)'
  context.lineWidth = fontSize / 5
  context.lineJoin = 'round'
}
