import type { Plane } from '../../imaging/index.ts'

/** Of a plane's name, and of its line in the others. */
export const PLANE_COLOURS: Readonly<Record<Plane, string>> = { axial: '#e07a72', sagittal: '#e0bd5a', coronal: '#6fbf8b' }
