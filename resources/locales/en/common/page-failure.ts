export const pageFailure = {
  title: 'This window stopped working',
  text: 'Reload it to go on. Your files are untouched.',
  reload: 'Reload',
  details: 'What happened',
} as const
