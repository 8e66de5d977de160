import type { Correction } from '../correction.ts'

/**
 * The mean through a thick slice is taken in steps. What is left for the last step counts as a whole one, which makes the
 * slice brighter than the tissue in it, and a slice thinner than one step is darkened by as much as it is thinner.
 */
export const thickSliceHasTheWrongMean: Correction = {
  '@kitware/vtk.js/Rendering/OpenGL/glsl/vtkVolumeFS.glsl.js': [
    ['sum += value;\\n      #if', 'sum += value * (raySteps - stepsTraveled);\\n      #if'],
    ['value * raySteps', 'value'],
  ],
}
