export const exportFilters = {
  imagePng: 'PNG görüntüsü',
  imageJpeg: 'JPEG görüntüsü',
  videoMp4: 'MP4 video',
  videoWebm: 'WebM video',
} as const
