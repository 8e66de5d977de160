export const statusBar = {
  ready: 'Hazır',
  scanning: 'Açılıyor…',
  error: 'Açılamadı',
  indexed: 'Hasta: {{patients}} · Tetkik: {{studies}} · Seri: {{series}} · Görüntü: {{frames}}',
  footer: 'Tanı amaçlı değildir',
  creator: 'Orvelle',
  creatorRole: 'Ücretsiz DICOM görüntüleyici',
  creatorTitle: 'Orvelle hakkında',
} as const
