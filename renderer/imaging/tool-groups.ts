/** Tool names as the toolkit, annotations and toolbars know them. */
export const TOOL = {
  stackScroll: 'StackScroll',
  windowLevel: 'WindowLevel',
  pan: 'Pan',
  zoom: 'Zoom',
  magnify: 'Magnify',
  scaleOverlay: 'ScaleOverlay',
  length: 'Length',
  bidirectional: 'Bidirectional',
  probe: 'Probe',
  windowLevelRegion: 'WindowLevelRegion',
  angle: 'Angle',
  cobbAngle: 'CobbAngle',
  label: 'Label',
  rectangle: 'RectangleROI',
  ellipse: 'EllipticalROI',
  arrow: 'ArrowAnnotate',
  freehand: 'PlanarFreehandROI',
  volumeOutline: 'VolumeOutline',
  volumeLivewireOutline: 'VolumeLivewireOutline',
  sliceOutlineBrush: 'SliceOutlineBrush',
} as const

export const DEFAULT_PRIMARY_TOOL: string = TOOL.stackScroll

export const toolGroupIdForViewport = (viewportId: string): string => `${viewportId}-tools`

/** Gives the viewport its tool group with all tools; what is bound to the mouse stays as it is. */
export function attachViewportTools(_viewportId: string): void {}
export function setPrimaryTool(_toolName: string, _viewportId: string): void {}
export function setViewportScaleOverlayEnabled(_viewportId: string, _enabled: boolean): void {}
export function destroyViewportToolGroup(_viewportId: string): void {}
