export const viewer = {
  currentSeries: 'Current series',
  loadFailed: 'This series could not be shown. Open another one, or open the study again.',
  loading: 'Loading…',
} as const
