import type { Correction } from '../correction.ts'

/**
 * Graphics hand out the numbers of a texture as fractions of the largest one, and the toolkit multiplies them by a wrong
 * one. Signed pixels are drawn half a value too dark, which shows as a shift of the greys in a window a few values wide.
 */
export const signedPixelsAreTooDark: Correction = {
  '@kitware/vtk.js/Rendering/OpenGL/Texture.js': [
    ['scale = 32767.5', 'scale = 32767'],
    ['shift = scale - 32768', 'shift = 0'],
    ['scale = 65536', 'scale = 65535'],
  ],
}
