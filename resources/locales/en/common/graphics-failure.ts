export const graphicsFailure = {
  title: 'The graphics stopped working',
  text: 'Images can no longer be drawn in this window. Reload it to see them again; measurements that are not saved will be lost.',
  later: 'Later',
} as const
