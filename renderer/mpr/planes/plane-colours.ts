import type { Plane } from '../../imaging/index.ts'

/** The colour of each plane's name, and of its line in the other planes. */
export const PLANE_COLOURS: Readonly<Record<Plane, string>> = { axial: '#e07a72', sagittal: '#e0bd5a', coronal: '#6fbf8b' }
