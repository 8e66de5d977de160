export const topBar = {
  aboutTitle: 'About Orvelle',
  closeFolder: 'Close study',
  exportTitle: 'Export images or video',
  exportTitleDisabled: 'Export — choose a series of images first',
  helpTitle: 'Open help',
  openCdDvd: 'Open CD/DVD',
  openDicomFile: 'Open DICOM file',
  openFolder: 'Open folder',
  openZipFolder: 'Open ZIP',
  searchPlaceholder: 'Search (not available yet)',
} as const
