export const topBar = {
  aboutTitle: 'Orvelle hakkında',
  closeFolder: 'Tetkiki kapat',
  exportTitle: 'Görüntü veya video dışa aktar',
  exportTitleDisabled: 'Dışa aktar — önce bir görüntü serisi seçin',
  helpTitle: 'Yardımı aç',
  openCdDvd: 'CD/DVD aç',
  openDicomFile: 'DICOM dosyası aç',
  openFolder: 'Klasör aç',
  openZipFolder: 'ZIP aç',
  searchPlaceholder: 'Arama (henüz kullanılamıyor)',
} as const
