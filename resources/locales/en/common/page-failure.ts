export const pageFailure = {
  title: 'This window stopped working',
  text: 'Reload it to go on. Your files are untouched.',
  reload: 'Reload',
  notReopened: 'This window stopped again soon after your study had come back, so the study was not opened once more. You find it in the history.',
  details: 'What happened',
} as const
