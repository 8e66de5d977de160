export const exportErrors = {
  captureFrameFailed: 'Görüntü alınamadı',
  captureSliceFailed: '{{index}}. kesit alınamadı',
  captureViewportFailed: 'Ekrandaki görüntü alınamadı',
  layoutSnapshotNotReady: 'Bazı görüntüler hâlâ yükleniyor. Biraz bekleyip yeniden deneyin.',
  mp4Unsupported: 'Bu bilgisayar MP4 dosyası oluşturamıyor. Bunun yerine WebM olarak kaydedin.',
  noFramesArchive: 'Arşivlenecek kare yok',
  noFramesEncode: 'Kodlanacak kare yok',
  noSlices: 'Dışa aktarılacak kesit yok',
  sessionNotFound: 'Dışa aktarma oturumu bulunamadı',
  unknownKind: 'Bilinmeyen dışa aktarma türü',
  videoRecordingFailed: 'Video kaydedilemedi',
} as const
