export const seriesFiles = {
  place: 'File {{number, number}} / {{total, number}}',
  previous: 'Previous file',
  next: 'Next file',
} as const
