export const segmentation = {
  disabled: 'Segmentation is not enabled in this build.',
} as const
