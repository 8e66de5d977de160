/**
 * Holds the texts of the document view: its controls and its errors. The names in `pageLabel` must
 * match the values passed in; 3 and 12 give “Page 3 / 12”.
 */
export const document = {
  loading: 'Loading document…',
  loadError: 'The document could not be loaded.',
  notPdf: 'This file holds no PDF document.',
  parseError: 'This cannot be shown: the PDF document is damaged or locked with a password.',
  pathDenied: 'This file is outside the opened study folder.',
  tooLarge: 'This document is too large to be shown here.',
  pageLabel: 'Page {{page}} / {{total}}',
  prevPage: 'Previous page',
  nextPage: 'Next page',
  fitWidth: 'Fit width',
  zoomIn: 'Zoom in',
  zoomOut: 'Zoom out',
} as const
