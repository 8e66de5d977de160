export const graphicsFailure = {
  title: 'The graphics stopped working',
  text: 'Images can no longer be drawn in this window. Reload it to see them again, or restart Orvelle if that does not help. Measurements that are not saved will be lost.',
  later: 'Later',
} as const
