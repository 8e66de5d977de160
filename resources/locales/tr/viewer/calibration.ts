export const calibration = {
  title: 'Ölçümleri kalibre et',
  prompt: 'Çizilen çizgi: {{measured}} {{unit}}. Gerçek uzunluğu girin:',
  mmLabel: 'Gerçek uzunluk (mm)',
  invalidMm: 'Milimetre olarak pozitif bir sayı girin.',
  close: 'Kapat',
  cancel: 'İptal',
  apply: 'Uygula',
} as const
