export const scanProgress = {
  archives: '{{done, number}} / {{total, number}}',
  cancel: 'İptal',
  cdSlowHint: 'Yavaş disk. Gelen görüntülere şimdiden bakabilirsiniz.',
  stats: '{{files, number}} dosya · {{dicom, number}} DICOM',
  statsWithTotal: '{{current, number}} / {{total, number}} dosya · {{dicom, number}} DICOM',
  timeLeft: '{{time}} kaldı',
} as const
