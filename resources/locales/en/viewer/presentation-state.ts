export const presentationState = {
  show: 'Show saved marks (presentation state)',
  noneForImage: 'No saved marks for this image.',
  partial: 'Some saved items are not supported and are not shown.',
  truncated: 'The file was cut short, so some saved items are not shown.',
  select: 'Saved presentation',
  fallback: 'Presentation {{n}}',
  badge: 'Saved marks available (see Details)',
} as const
