export const shortcuts = {
  title: 'Keyboard shortcuts',
  close: 'Close',
  probe: 'Pixel probe',
  bidirectional: 'Bidirectional measurement',
  windowLevelRegion: 'Window from region',
  cine: 'Play or pause the series',
  cineKey: 'Space',
  slicePrevKey: 'Up',
  sliceNextKey: 'Down',
  phase: 'Previous / next phase',
  phaseKey: 'Alt+Left / Alt+Right',
  help: 'Show this list',
} as const
