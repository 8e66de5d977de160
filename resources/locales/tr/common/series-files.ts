export const seriesFiles = {
  place: 'Dosya {{number, number}} / {{total, number}}',
  previous: 'Önceki dosya',
  next: 'Sonraki dosya',
} as const
