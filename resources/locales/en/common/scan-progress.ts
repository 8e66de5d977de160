export const scanProgress = {
  cancel: 'Cancel',
  cdSlowHint: 'Discs are slow to read. You can already look at what has appeared.',
  stats: '{{files}} files · {{dicom}} DICOM',
  statsWithTotal: '{{current}} / {{total}} files · {{dicom}} DICOM',
} as const
