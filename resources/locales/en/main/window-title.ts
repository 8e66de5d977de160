/** By the kind of window. */
export const windowTitle = {
  mpr: 'MPR — Orvelle',
  volume3d: '3D — Orvelle',
  segmentation: 'Segmentation — Orvelle',
  curvedMpr: 'Curved MPR — Orvelle',
} as const
