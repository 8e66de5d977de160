export const scanProgress = {
  cancel: 'İptal',
  cdSlowHint: 'Diskler yavaş okunur. Görünen görüntülere şimdiden bakabilirsiniz.',
  stats: '{{files}} dosya · {{dicom}} DICOM',
  statsWithTotal: '{{current}} / {{total}} dosya · {{dicom}} DICOM',
} as const
