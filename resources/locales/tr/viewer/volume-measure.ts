export const volumeMeasure = {
  result: {
    method: { abc: 'ABC/2', slice: 'Kesit kesit', auto: 'Yarı otomatik' },
  },
} as const
