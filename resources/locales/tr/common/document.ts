export const document = {
  loading: 'Belge yükleniyor…',
  loadError: 'Belge yüklenemedi.',
  notPdf: 'Bu dosyada PDF belgesi yok.',
  parseError: 'Gösterilemiyor: PDF belgesi bozuk veya parolayla korunuyor.',
  pathDenied: 'Bu dosya, açılan tetkik klasörünün dışında.',
  tooLarge: 'Bu belge burada gösterilemeyecek kadar büyük.',
  pageLabel: 'Sayfa {{page}} / {{total}}',
  prevPage: 'Önceki sayfa',
  nextPage: 'Sonraki sayfa',
  fitWidth: 'Genişliğe sığdır',
  zoomIn: 'Yakınlaştır',
  zoomOut: 'Uzaklaştır',
} as const
