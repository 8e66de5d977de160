import type { Attributes } from './attributes.ts'

type Image = { readonly SeriesInstanceUID: string; readonly SOPInstanceUID: string }

export const refersTo = (...images: readonly Pick<Image, 'SOPInstanceUID'>[]): Attributes => ({
  ReferencedImageSequence: images.map(({ SOPInstanceUID }) => ({ ReferencedSOPInstanceUID: SOPInstanceUID })),
})

/** A shape on the pixels of an image. */
export const shape = (type: string, points: readonly number[], rest: Attributes = {}): Attributes => ({
  '00700005:CS': 'PIXEL', '00700020:US': 2, '00700021:US': points.length / 2, '00700022:FL': points, '00700023:CS': type, ...rest,
})

export const textAt = (text: string, at: readonly number[], rest: Attributes = {}): Attributes => ({
  '00700004:CS': 'PIXEL', '00700006:ST': text, '00700014:FL': at, ...rest,
})

export const marks = (shapes: readonly Attributes[], texts: readonly Attributes[] = [], rest: Attributes = {}): Attributes => ({
  '00700001:SQ': [{ '00700002:CS': 'MARKS', '00700008:SQ': texts, '00700009:SQ': shapes, ...rest }],
})

export const window = (center: number, width: number, rest: Attributes = {}): Attributes => ({
  '00283110:SQ': [{ WindowCenter: center, WindowWidth: width, ...rest }],
})

/** The attributes of a presentation state for these images, without a displayed area and without a scale of greys. */
export function presentationState(images: readonly Image[], rest: Attributes = {}): Attributes {
  const series = [...new Set(images.map(({ SeriesInstanceUID }) => SeriesInstanceUID))]
  return {
    SOPClassUID: '1.2.840.10008.5.1.4.1.1.11.1',
    Modality: 'PR',
    PixelData: undefined,
    ReferencedSeriesSequence: series.map((uid) => ({ SeriesInstanceUID: uid, ...refersTo(...images.filter((image) => image.SeriesInstanceUID === uid)) })),
    ...rest,
  }
}
