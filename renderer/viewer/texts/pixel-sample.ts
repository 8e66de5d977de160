import {
  getStackViewport, patientToPixel, pixelValueAt, ultrasoundDisplaySpacing, type StackViewport,
} from '../../imaging/index.ts'
import { displayedGrey, type PixelSample } from './pixel-readout-text.ts'

/** Nothing outside the image, and none on a reformatted plane, whose pixels are computed. */
export function samplePixelAt(viewportId: string, clientX: number, clientY: number): PixelSample | undefined {
  const viewport = getStackViewport(viewportId)
  const imageId = viewport?.getCurrentImageId()
  if (!viewport || !imageId) return undefined
  const canvas = viewport.canvas.getBoundingClientRect()
  const point = viewport.canvasToWorld([clientX - canvas.left, clientY - canvas.top])
  const pixel = patientToPixel(imageId, point)
  if (!pixel) return undefined
  const [column, row] = pixel.map(Math.floor) as [number, number]
  const read = pixelValueAt(imageId, column, row)
  if (!read) return undefined

  const { value, unit, stored } = read
  const spacing = ultrasoundDisplaySpacing(imageId)
  return {
    value,
    unit,
    ...(spacing.kind === 'calibrated'
      ? { x: column * spacing.columnMm, y: row * spacing.rowMm, coordinateUnit: 'mm' as const }
      : { x: column, y: row }),
    ...(stored !== undefined && { grey: { stored, displayed: displayedGrey(value, voiMappingOf(viewport)) } }),
  }
}

function voiMappingOf(viewport: StackViewport) {
  const { voiRange, invert = false, VOILUTFunction } = viewport.getProperties()
  return { lower: voiRange?.lower ?? NaN, upper: voiRange?.upper ?? NaN, invert, lutFunction: VOILUTFunction }
}
