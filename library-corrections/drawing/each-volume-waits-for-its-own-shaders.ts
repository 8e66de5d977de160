import type { Correction } from '../correction.ts'

/**
 * The toolkit writes into the shaders how many steps a ray may take through this very volume. Volumes of different sizes
 * then cannot share them, and the window stands still while the graphics driver makes new ones. A ray ends by itself where
 * the volume ends, so that any large number will do for all.
 */
export const eachVolumeWaitsForItsOwnShaders: Correction = {
  '@kitware/vtk.js/Rendering/OpenGL/VolumeMapper.js': [['`${model.previousState.maximumNumberOfSamples}`', "'100000'"]],
}
