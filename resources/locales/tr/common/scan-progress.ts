export const scanProgress = {
  archives: '{{done, number}} / {{total, number}}',
  cancel: 'İptal',
  cdSlowHint: 'Diskler yavaş okunur. Gelen görüntülere şimdiden bakabilirsiniz.',
  stats: '{{files, number}} dosya · {{dicom, number}} DICOM',
  statsWithTotal: '{{current, number}} / {{total, number}} dosya · {{dicom, number}} DICOM',
} as const
