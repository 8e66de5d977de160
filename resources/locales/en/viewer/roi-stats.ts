export const roiStats = {
  area: 'Area',
  mean: 'Mean',
  stdDev: 'SD',
  min: 'Min',
  max: 'Max',
  notHuDisclaimer: 'Values are raw pixels (not HU).',
} as const
