import type { Correction } from '../correction.ts'

const reported = (draw: string) => `try { ${draw} } catch (error) { reportError(error); }`

/**
 * Where the lines or texts of one cell fail once, the toolkit waits for ever for the end of that pass. No drawing and no scale bar would
 * change any more, in whichever cell, until the program is started again. A tool that fails must not keep the others from drawing either:
 * what they drew on the slice before would stay on this one.
 */
export const oneFailureEndsAllDrawing: Correction = {
  '@cornerstonejs/tools/dist/esm/stateManagement/annotation/AnnotationRenderingEngine.js': [
    ['this._triggerRender(element);', reported('this._triggerRender(element);')],
    ['enabledTools.forEach(handleDrawSvg);', `enabledTools.forEach((tool) => { ${reported('handleDrawSvg(tool);')} });`],
  ],
}
