export const curvedMpr = {
  disabled: 'Eğri MPR bu sürümde etkin değil.',
} as const
