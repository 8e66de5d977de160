/** Wraps decoded pixels in the record that the toolkit draws and measures. */
import { Enums as CoreEnums, utilities, type Types } from '@cornerstonejs/core'
import { Enums, metaData } from '@cornerstonejs/metadata'
import type { DecodedFrame } from '../decoding/decode-frame.ts'
import type { FrameLayout } from '../decoding/frame-layout.ts'
import { greyCurveOf } from '../headers/grey-curve.ts'
import { textOf, type ImageHeader } from '../headers/header-values.ts'
import type { ImageId } from '../headers/image-id.ts'
import type { ModalityMapping } from '../headers/modality-mapping.ts'
import type { StoredPixelValues } from '../headers/pixel-values.ts'
import { initialRange } from '../headers/initial-window.ts'

const { MetadataModules } = Enums

type Decoded = { readonly frame: DecodedFrame; readonly layout: FrameLayout; readonly mapping: ModalityMapping; readonly header: ImageHeader }

function windowOf(image: Types.IImage) {
  const { lower, upper } = initialRange(image.imageId, image)!
  return utilities.windowLevel.toWindowLevel(lower, upper)
}

export function decodedImage(imageId: ImageId, { frame, layout, mapping, header }: Decoded): Types.IImage & StoredPixelValues {
  const { pixels, stored, min, max } = frame
  const { rows, columns, photometric } = layout
  const components = pixels.length / (rows * columns)
  const { columnPixelSpacing, rowPixelSpacing } = (metaData.get(MetadataModules.IMAGE_PLANE, imageId) ?? {}) as Partial<Types.ImagePlaneModule>
  const { slope, intercept } = mapping
  const voxelManager = utilities.VoxelManager.createImageVoxelManager({ scalarData: pixels, width: columns, height: rows, numberOfComponents: components })
  // A volume takes its first window from here. The toolkit would go through all pixels again, and stumble over those
  // that are no numbers.
  if (components === 1) voxelManager.getMinMax = () => ({ min, max })
  const image: Types.IImage & StoredPixelValues = {
    imageId,
    rows,
    columns,
    height: rows,
    width: columns,
    columnPixelSpacing,
    rowPixelSpacing,
    calibration: metaData.get(MetadataModules.CALIBRATION, imageId),
    color: components > 1,
    rgba: false,
    numberOfComponents: components,
    photometricInterpretation: photometric,
    invert: photometric === 'MONOCHROME1',
    dataType: pixels.constructor.name,
    voxelManager,
    getPixelData: () => pixels,
    stored,
    storesFractions: layout.kind !== 'integer',
    sizeInBytes: pixels.byteLength + (stored?.byteLength ?? 0),
    minPixelValue: min,
    maxPixelValue: max,
    slope,
    intercept,
    preScale: {
      enabled: true,
      scaled: components === 1,
      scalingParameters: { modality: textOf(header.Modality), rescaleSlope: slope, rescaleIntercept: intercept },
    },
    // The toolkit reads the window here once, when it first draws a new stack.
    get windowCenter() {
      return windowOf(image).windowCenter
    },
    get windowWidth() {
      return windowOf(image).windowWidth
    },
    voiLUTFunction: greyCurveOf(header) === 'sigmoid' ? CoreEnums.VOILUTFunctionType.SAMPLED_SIGMOID : undefined,
  } as Types.IImage & StoredPixelValues
  return image
}
