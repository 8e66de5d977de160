export const sliceScrollBar = {
  label: 'Kesit kaydırıcı',
  title: 'Kesit {{index}} / {{total}} · gezinmek için sürükleyin',
} as const
