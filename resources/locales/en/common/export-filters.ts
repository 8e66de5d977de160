/**
 * Names the two image and two video formats for export.
 */
export const exportFilters = {
  imagePng: 'PNG image',
  imageJpeg: 'JPEG image',
  videoMp4: 'MP4 video',
  videoWebm: 'WebM video',
} as const
