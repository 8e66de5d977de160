import type { Correction } from '../correction.ts'

/**
 * The toolkit asks for exact numbers, but not for exact textures. Some graphics then read pixels with 11 bits, and all
 * above 65,504 look alike.
 */
export const brightestPixelsAreAlike: Correction = {
  '@kitware/vtk.js/Rendering/OpenGL/ShaderCache.js': [['"precision highp int;"', '"precision highp int;", "precision highp sampler2D;"']],
}
