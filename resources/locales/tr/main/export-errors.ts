export const exportErrors = {
  sessionNotFound: 'Dışa aktarma oturumu bulunamadı',
  noFramesArchive: 'Arşivlenecek kare yok',
  noFramesEncode: 'Kodlanacak kare yok',
  videoRecordingFailed: 'Video kaydedilemedi',
} as const
