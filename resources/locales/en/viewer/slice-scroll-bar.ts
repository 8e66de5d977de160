export const sliceScrollBar = {
  label: 'Slice scroller',
  title: 'Slice {{index}} / {{total}} · drag to scroll',
} as const
