import { stackView, ultrasoundDisplaySpacing } from '../../imaging/index.ts'
import type { PixelSample } from '../../tools/index.ts'
import { isCovered } from '../state/covered-views.ts'

/** Reads the pixel under a point of the page. Undefined beside the image, and on a rebuilt plane, whose pixels are computed. */
export function samplePixelAt(viewportId: string, clientX: number, clientY: number): PixelSample | undefined {
  const view = isCovered(viewportId) ? undefined : stackView(viewportId)
  const pixel = view?.pixelAt({ clientX, clientY })
  if (!pixel) return undefined
  const { value, unit, stored, displayed, column, row } = pixel
  const spacing = ultrasoundDisplaySpacing(view?.imageId() ?? '', [column + 0.5, row + 0.5])
  return {
    value,
    unit,
    ...(spacing.kind === 'calibrated'
      ? { x: column * spacing.columnMm, y: row * spacing.rowMm, coordinateUnit: 'mm' as const }
      : { x: column, y: row }),
    ...(stored !== undefined && { grey: { stored, displayed } }),
  }
}
