import type { Correction } from '../correction.ts'

/**
 * Where the lines or texts of one cell fail once, the toolkit waits for ever for the end of that pass. No drawing and no scale bar would
 * change any more, in whichever cell, until the program is started again.
 */
export const oneFailureEndsAllDrawing: Correction = {
  '@cornerstonejs/tools/dist/esm/stateManagement/annotation/AnnotationRenderingEngine.js': [
    ['this._triggerRender(element);', 'try { this._triggerRender(element); } catch (error) { reportError(error); }'],
  ],
}
