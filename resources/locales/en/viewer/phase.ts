export const phase = {
  group: 'Phase',
  label: 'Phase {{n}} / {{total}}',
  prev: 'Previous phase',
  next: 'Next phase',
  slider: 'Phase',
} as const
