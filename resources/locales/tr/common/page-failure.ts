export const pageFailure = {
  title: 'Bu pencere beklenmedik şekilde durdu',
  text: 'Devam etmek için pencereyi yeniden yükleyin. Dosyalarınız olduğu gibi duruyor.',
  reload: 'Yeniden yükle',
  notReopened: 'Pencere, tetkik geri geldikten kısa süre sonra yeniden durdu. Bu yüzden tetkik bir daha açılmadı. Onu geçmişte bulabilirsiniz.',
  details: 'Ne oldu?',
} as const
