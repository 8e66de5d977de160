import type { Correction } from '../correction.ts'

/** The toolkit brings a second way of drawing, which is never asked for: the first image waits while its code is read. */
export const unusedWayOfDrawingIsLoaded: Correction = {
  '@kitware/vtk.js/Rendering/Profiles/Geometry.js': [['import "../WebGPU/Profiles/Geometry.js";', '']],
  '@kitware/vtk.js/Rendering/Profiles/Volume.js': [['import "../WebGPU/Profiles/Volume.js";', '']],
}
