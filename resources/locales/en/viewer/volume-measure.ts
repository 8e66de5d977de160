export const volumeMeasure = {
  result: {
    method: { abc: 'ABC/2', slice: 'Slice-by-slice', auto: 'Semi-automatic' },
  },
} as const
