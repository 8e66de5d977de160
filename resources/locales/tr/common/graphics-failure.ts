export const graphicsFailure = {
  title: 'Grafikler çalışmayı durdurdu',
  text: 'Bu pencerede artık görüntü çizilemiyor. Yeniden görmek için pencereyi yükleyin; kaydedilmemiş ölçümler kaybolur.',
  later: 'Daha sonra',
} as const
