/** The scale may take this share of the image's width. It is the longest round length that does. */
export const MOST_OF_WIDTH = 0.35

export function scaleLengthMm(widthMm: number): number {
  const most = widthMm * MOST_OF_WIDTH
  const decade = 10 ** Math.floor(Math.log10(most))
  return (most >= 5 * decade ? 5 : most >= 2 * decade ? 2 : 1) * decade
}

export function scaleLabel(lengthMm: number): string {
  if (lengthMm >= 10) return `${lengthMm / 10} cm`
  return lengthMm >= 1 ? `${lengthMm} mm` : `${Math.round(lengthMm * 1000)} µm`
}
