import type { Correction } from '../correction.ts'

/**
 * Where the graphics are lost while the first of several views is drawn, the others have nothing to give back yet. The toolkit fails at that
 * and does not end, and no view would ever be built again.
 */
export const undrawnViewCannotEnd: Correction = {
  '@kitware/vtk.js/Rendering/OpenGL/ImageMapper.js': [['model.openGLTexture.releaseGraphicsResources(', 'model.openGLTexture?.releaseGraphicsResources(']],
}
