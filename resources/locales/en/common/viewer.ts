export const viewer = {
  currentSeries: 'Current series',
  loadFailed: 'This series could not be shown. Open another one, or open the study again.',
  loading: 'Loading…',
  kindNotShownYet: 'This kind of series cannot be shown yet.',
} as const
