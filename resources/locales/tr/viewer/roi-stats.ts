export const roiStats = {
  area: 'Alan',
  mean: 'Ort.',
  stdDev: 'SS',
  min: 'Min',
  max: 'Maks',
  notHuDisclaimer: 'Değerler ham pikseldir (HU değil).',
} as const
