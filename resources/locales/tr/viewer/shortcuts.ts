export const shortcuts = {
  title: 'Klavye kısayolları',
  close: 'Kapat',
  probe: 'Nokta değeri',
  bidirectional: 'İki eksenli ölçüm',
  windowLevelRegion: 'Bölgeye göre pencere',
  cine: 'Seriyi oynat veya duraklat',
  cineKey: 'Boşluk',
  slicePrevKey: 'Yukarı',
  sliceNextKey: 'Aşağı',
  phase: 'Önceki / sonraki faz',
  phaseKey: 'Alt+Sol / Alt+Sağ',
  help: 'Bu listeyi göster',
} as const
