export const graphicsFailure = {
  title: 'Grafik sistemi durdu',
  text: "Bu pencerede artık görüntü çizilemiyor. Görüntüleri yeniden görmek için pencereyi yeniden yükleyin; bu işe yaramazsa Orvelle'i yeniden başlatın. Kaydedilmemiş ölçümler kaybolur.",
  later: 'Daha sonra',
} as const
