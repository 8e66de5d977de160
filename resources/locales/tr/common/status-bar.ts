export const statusBar = {
  ready: 'Hazır',
  scanning: 'Açılıyor…',
  error: 'Açılırken hata oluştu',
  indexed: 'Hasta: {{patients, number}} · Tetkik: {{studies, number}} · Seri: {{series, number}} · Görüntü: {{frames, number}}',
  footer: 'Tanı amaçlı değildir',
  creator: 'Orvelle',
  creatorRole: 'Ücretsiz DICOM görüntüleyici',
  creatorTitle: 'Orvelle hakkında',
} as const
