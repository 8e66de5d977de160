export const roiHistogram = {
  title: 'Bölge histogramı',
  computing: 'Hesaplanıyor…',
  empty: 'Bu bölgede voksel yok.',
  error: 'Histogram hesaplanamadı.',
  summary: 'Min {{min}}, maks {{max}}, ortalama {{mean}}, {{bins}}, {{count, number}} voksel',
  bin: '1 aralık',
  bins: '{{count}} aralık',
  sampled: 'örneklenmiş',
  rawPixels: 'ham piksel',
} as const
