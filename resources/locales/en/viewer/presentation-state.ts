export const presentationState = {
  show: 'Show saved marks (presentation state)',
  noneForImage: 'No saved marks for this image.',
  partial: 'Some saved items are not supported and are not shown.',
  truncated: 'The file was cut short, so some saved items are not shown.',
  select: 'Saved presentation',
  fallback: 'Presentation {{n}}',
  unread_one: 'This study has {{count}} more saved presentation, which is not read.',
  unread_other: 'This study has {{count}} more saved presentations, which are not read.',
  badge: 'Saved marks available (see Details)',
} as const
