export const pageFailure = {
  title: 'Bu pencere beklenmedik şekilde durdu',
  text: 'Devam etmek için pencereyi yeniden yükleyin. Dosyalarınız olduğu gibi duruyor.',
  reload: 'Yeniden yükle',
  details: 'Ne oldu?',
} as const
