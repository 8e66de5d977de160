export const scanProgress = {
  archives: '{{done, number}} of {{total, number}}',
  cancel: 'Cancel',
  cdSlowHint: 'Slow disc. You can already look at what has appeared.',
  stats: '{{files, number}} files · {{dicom, number}} DICOM',
  statsWithTotal: '{{current, number}} / {{total, number}} files · {{dicom, number}} DICOM',
  timeLeft: '{{time}} left',
} as const
