export const phase = {
  group: 'Faz',
  label: 'Faz {{n}} / {{total}}',
  prev: 'Önceki faz',
  next: 'Sonraki faz',
  slider: 'Faz',
} as const
