export const keyImages = {
  section: 'Key images ({{total}})',
  entry: '{{series}} · slice {{n}}',
  entryWithLabel: '{{series}} · slice {{n}} · {{label}}',
  missing: 'No such image in this study',
  unreadable: 'Slice {{n}} cannot be shown. The nearest one is on screen.',
  badge: 'Key image',
  starTitle: 'Key images: {{total}}',
} as const
