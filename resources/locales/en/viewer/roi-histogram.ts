export const roiHistogram = {
  title: 'Region histogram',
  computing: 'Computing…',
  empty: 'No voxels in this region.',
  error: 'Could not compute the histogram.',
  summary: 'Min {{min}}, max {{max}}, mean {{mean}}, {{bins}}, {{count, number}} voxels',
  bin: '1 bin',
  bins: '{{count}} bins',
  sampled: 'sampled',
  rawPixels: 'raw pixels',
} as const
