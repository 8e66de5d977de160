export const exportProgress = {
  cancel: 'İptal',
  capturing: 'Görüntü alınıyor…',
  capturingSlice: 'Kesit alınıyor: {{current}} / {{total}}',
  encodingVideo: 'Video yazılıyor, kesit {{current}} / {{total}}',
  layoutSnapshot: 'Düzen görüntüsü hazırlanıyor…',
  layoutSnapshotStep: 'Görüntü alınıyor: {{current}} / {{total}}',
  modalHint: 'Dışa aktarma bitene kadar bu pencereyi açık tutun.',
  modalTitle: 'Dışa aktarılıyor',
  takeSnapshot: 'Ekran görüntüsü alınıyor…',
  waitingForScan: 'Serinin tamamının bulunması bekleniyor…',
  percent: '%{{percent}}',
  saving: 'Kaydediliyor…',
} as const
