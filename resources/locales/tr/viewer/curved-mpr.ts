export const curvedMpr = {
  disabled: 'Eğrisel MPR bu sürümde etkin değil.',
} as const
