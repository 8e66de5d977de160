export const segmentation = {
  disabled: 'Segmentasyon bu sürümde etkin değil.',
} as const
