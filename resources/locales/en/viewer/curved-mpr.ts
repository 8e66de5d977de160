export const curvedMpr = {
  disabled: 'Curved MPR is not enabled in this build.',
} as const
