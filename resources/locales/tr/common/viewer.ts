export const viewer = {
  currentSeries: 'Geçerli seri',
  loadFailed: 'Bu seri gösterilemedi. Başka bir seri açın veya tetkiki yeniden açın.',
  loading: 'Yükleniyor…',
} as const
