export const exportErrors = {
  sessionNotFound: 'Dışa aktarma oturumu bulunamadı',
  noFramesArchive: 'Arşivlenecek kare yok',
  noFramesEncode: 'Kodlanacak kare yok',
  videoRecordingFailed: 'Video kaydedilemedi',
  driveFull: 'Sürücüde yeterli boş alan yok. Yer açın veya başka bir sürücü seçin.',
  notWritable: 'Dosya oraya kaydedilemedi. Klasör salt okunur olabilir veya dosya başka bir programda açık olabilir. Başka bir yer seçin.',
  folderGone: 'Klasör veya sürücüsü artık yerinde değil. Başka bir yer seçin.',
  saveFailed: 'Dosya kaydedilemedi. Başka bir yer seçip yeniden deneyin.',
  temporaryFiles: 'Dışa aktarmanın geçici dosyaları yazılamadı. Sistemin geçici klasörünün bulunduğu sürücüde yer açın, sonra yeniden dışa aktarın.',
} as const
